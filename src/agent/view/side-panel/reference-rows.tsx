/*
 * Builds the references section of the side panel as one flat run of rows. Skills come first, then
 * the groups of plug-ins, then the sources, each under a small header that folds by itself. Every
 * group is already flattened when it goes into the outer section, so folding the outer one hides
 * the small headers too. How an entry is drawn depends on what it can open: a file, a web page or
 * nothing.
 */
import { FileText, Globe, GraduationCap, type LucideIcon, Search } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useFileViewerStore } from "#file/viewer/file-viewer-store.ts";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";
import { hostnameOf } from "../tool-calls/web-search-results.tsx";
import type { Reference } from "../transcript/references.ts";
import type { ConversationLists } from "./conversation-lists.ts";
import { FileEntry } from "./file-entry.tsx";
import { emptyRow, PanelButton, type PanelRow, type PanelSection, PanelText } from "./panel-rows.tsx";

const REFERENCE_ICONS: Record<Reference["kind"], LucideIcon> = {
  fetch: Globe,
  search: Search,
  read: FileText,
};

/** What the agent has learned from: skills, what plug-ins have noted, and whatever it searched, fetched and read. */
export function useReferenceRows(
  conversationId: string,
  { skills, references }: ConversationLists,
  section: PanelSection,
): PanelRow[] {
  const { t } = useTranslation("agent");
  // Each plug-in's hook runs on every render, also when it gives nothing; groups without rows are
  // dropped only afterwards, which keeps the order of hooks stable.
  const groups = pluginUiRegistry.list("referenceRows").flatMap(({ pluginId, useRows }) => {
    // biome-ignore lint/correctness/useHookAtTopLevel: the registry never changes, so each render calls the same hooks
    const group = useRows({ conversationId });
    return group && group.rows.length > 0 ? [{ pluginId, ...group }] : [];
  });
  // The prefix keeps the fold state and row key of a group apart from those of the top-level
  // sections, since all share one record of folded keys. A group without rows gets no header.
  const small = (key: string, label: string, rows: PanelRow[]) =>
    rows.length > 0 ? section({ key: `references:${key}`, label, isSmall: true }, rows) : [];

  const rows = [
    ...small(
      "skills",
      t("common.skills"),
      skills.flatMap(({ id, name, docs }) => [
        { key: id, content: <PanelText icon={GraduationCap} label={name} /> },
        ...docs.map((doc) => ({ key: doc.id, content: <FileEntry path={doc.path} indented /> })),
      ]),
    ),
    ...groups.flatMap(({ pluginId, labelKey, rows }) =>
      small(
        pluginId,
        t(labelKey),
        rows.map(({ id, title, url, hint }) => ({
          key: `${pluginId}:${id}`,
          content: url ? (
            <WebEntry url={url} title={title} hint={hint ?? url} />
          ) : (
            <PanelText icon={FileText} label={title} title={hint ?? title} />
          ),
        })),
      ),
    ),
    ...small(
      "sources",
      t("workspace.search"),
      references.map(({ id, kind, title, url }) => ({
        key: id,
        content:
          kind === "read" ? (
            <FileEntry path={title} />
          ) : url ? (
            <WebEntry url={url} title={title} hint={url} />
          ) : (
            <PanelText icon={REFERENCE_ICONS[kind]} label={title} />
          ),
      })),
    ),
  ];
  // The default is worked out on each render, so an empty section starts folded and unfolds by
  // itself when the first reference arrives, unless the user has already toggled it.
  return section(
    { key: "references", label: t("workspace.references") },
    rows.length > 0
      ? rows
      : [emptyRow("references", t("workspace.referencesEmpty"), t("workspace.referencesEmptyDesc"))],
    { foldedAtFirst: rows.length === 0 },
  );
}

/** Addresses come from outside, and only those of the web lead anywhere. */
function WebEntry({ url, title, hint }: { url: string; title: string; hint: string }) {
  const entry = { icon: Globe, label: title, end: hostnameOf(url), title: hint };
  // An address such as "mailto:a" or a bare "example.com" fails the test and stays plain text,
  // with the same label and tooltip.
  if (!/^https?:\/\//i.test(url)) return <PanelText {...entry} />;
  return <PanelButton {...entry} onClick={() => useFileViewerStore.getState().openWebPage(url)} />;
}
