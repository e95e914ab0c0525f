/*
 * Offers the commands whose name contains what is typed after a slash and turns the chosen one
 * into a chip. The query is read here only to filter: the typeahead menu reads it for itself to
 * decide whether to open.
 */
import { useTranslation } from "react-i18next";
import type { SlashCommand } from "#service-api/conversations.ts";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { SlashCommandNode } from "./chip-nodes.tsx";
import { TypeaheadMenu, useQuery } from "./typeahead-menu.tsx";

/** What the agent can be told to do by name, as soon as a word begins with a slash. */
export function SlashCommandMenu({ commands }: { commands: readonly SlashCommand[] }) {
  const { t } = useTranslation("agent");
  // Both sides are compared in lower case, so "/VIEW" finds "review"; a bare slash filters nothing
  // out.
  const query = useQuery("/")?.toLowerCase() ?? "";
  return (
    <TypeaheadMenu
      trigger="/"
      label={t("chat.skillsList")}
      title={t("common.skills")}
      emptyText={t("chat.noMatchSkills")}
      options={commands.filter(({ name }) => name.toLowerCase().includes(query))}
      keyOf={({ name }) => name}
      toChip={({ name }) => new SlashCommandNode({ name })}
    >
      {({ name, description }) => (
        <>
          <span className="shrink-0 font-medium">{name}</span>
          <TruncatedText tooltipSide="bottom" className="flex-1 text-muted-foreground">
            {description}
          </TruncatedText>
        </>
      )}
    </TypeaheadMenu>
  );
}
