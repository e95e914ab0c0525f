import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { AtFileNode, type MentionFile } from "./chip-nodes.tsx";
import { TypeaheadMenu, useQuery } from "./typeahead-menu.tsx";

export type SearchFiles = (query: string) => Promise<MentionFile[]>;

/** The files to mention, as soon as a word begins with an at sign. */
export function FileMentionMenu({ onSearchFiles }: { onSearchFiles: SearchFiles }) {
  const { t } = useTranslation("agent");
  const query = useQuery("@");
  const [files, setFiles] = useState<MentionFile[]>([]);
  useEffect(() => {
    if (query === undefined) return;
    let isOvertaken = false;
    const show = (found: MentionFile[]) => isOvertaken || setFiles(found);
    onSearchFiles(query).then(show, () => show([]));
    return () => {
      isOvertaken = true;
    };
  }, [query, onSearchFiles]);

  const wanted = query?.toLowerCase() ?? "";
  return (
    <TypeaheadMenu
      trigger="@"
      label={t("chat.filesList")}
      title={t("chat.files")}
      emptyText={t("chat.noMatchFiles")}
      // Until the answer for this query is there, what fits of the last one.
      options={files.filter(({ name, path }) => `${name}\n${path}`.toLowerCase().includes(wanted))}
      keyOf={({ id }) => id}
      toChip={(file) => new AtFileNode(file)}
    >
      {({ path }) => <span className="truncate">{path}</span>}
    </TypeaheadMenu>
  );
}
