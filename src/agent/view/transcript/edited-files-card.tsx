import { Files } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { DiffCard } from "#rich-text/diff/diff-card.tsx";
import { DiffStat } from "#rich-text/diff/diff-stat.tsx";
import { Button } from "#ui/button.tsx";
import { Disclosure, DisclosurePanel, DisclosureTrigger } from "#ui/disclosure.tsx";
import { Icon } from "#ui/icon.tsx";
import type { EditedFileDiff } from "./edited-files.ts";

const EDITED_FILES_VISIBLE = 3;

export function EditedFilesCard({ files }: { files: EditedFileDiff[] }) {
  const { t } = useTranslation("agent");
  const [all, setAll] = useState(false);
  const hidden = files.length - EDITED_FILES_VISIBLE;
  return (
    <section aria-label={t("chat.editedFiles")} className="mt-4 rounded-lg border">
      <div className="flex h-10 items-center gap-2 border-b px-3">
        <Icon of={Files} className="text-muted-foreground" />
        <span className="font-medium">{t("chat.editedFilesCount", { count: files.length })}</span>
        <DiffStat
          additions={files.reduce((sum, file) => sum + file.additions, 0)}
          deletions={files.reduce((sum, file) => sum + file.deletions, 0)}
        />
      </div>
      <div className="p-1">
        {files.slice(0, all ? undefined : EDITED_FILES_VISIBLE).map((file) => (
          <EditedFileRow key={file.path} file={file} />
        ))}
        {hidden > 0 && (
          <Button
            variant="ghost"
            size="sm"
            className="font-normal text-muted-foreground"
            onClick={() => setAll(!all)}
          >
            {all ? t("chat.collapseFiles") : t("chat.showMoreFiles", { count: hidden })}
          </Button>
        )}
      </div>
    </section>
  );
}

function EditedFileRow({ file }: { file: EditedFileDiff }) {
  return (
    <Disclosure disabled={file.diffs.length === 0}>
      <DisclosureTrigger
        title={file.path}
        className="hover-fade flex h-7 w-full items-center gap-2 rounded-sm px-2 enabled:hover:bg-tint/5"
      >
        <span className="min-w-0 flex-1 truncate">{file.name}</span>
        <DiffStat additions={file.additions} deletions={file.deletions} />
      </DisclosureTrigger>
      <DisclosurePanel className="p-1">
        {file.diffs.map((diff, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the changes of a file have no other identity
          <DiffCard key={index} path={file.path} {...diff} bare />
        ))}
      </DisclosurePanel>
    </Disclosure>
  );
}
