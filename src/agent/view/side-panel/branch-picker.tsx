import { GitBranch } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useGitBranches, useGitStatus } from "#service-client/queries/git.ts";
import { SearchSelect } from "#ui/search-select.tsx";
import { PanelButton } from "./panel-rows.tsx";

/** Names the branch that the conversation works on, and lists the others. It switches none: the agent is at work there. */
export function BranchPicker({ cwd }: { cwd: string }) {
  const { t } = useTranslation("agent");
  const [isOpen, setOpen] = useState(false);
  const { data: status } = useGitStatus(cwd);
  const { data: found = [], isPending, isSuccess } = useGitBranches(cwd, isOpen);
  const current = status?.branch;
  // A repository without any commit has a branch, but names none.
  const branches = isSuccess && found.length === 0 && current ? [{ name: current, isRemote: false }] : found;
  return (
    <SearchSelect
      side="left"
      trigger={<PanelButton icon={GitBranch} label={current ?? t("git.branchUnknown")} />}
      options={branches.map(({ name, isRemote, worktreePath }) => ({
        id: name,
        label: name,
        icon: GitBranch,
        note:
          name === current
            ? undefined
            : isRemote
              ? t("git.branchRemote")
              : worktreePath && t("git.branchOccupied"),
      }))}
      value={current ?? null}
      onOpenChange={setOpen}
      searchPlaceholder={t("git.branchSearchPlaceholder")}
      emptyText={t(isPending ? "common.loading" : "git.branchesEmpty")}
    />
  );
}
