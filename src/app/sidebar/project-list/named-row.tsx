import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { InlineRename } from "#ui/inline-rename.tsx";
import { useRowActions } from "./row-actions.ts";

/** A row that becomes a field while it gets a new name. */
export function NamedRow({
  name,
  renaming,
  indented = false,
  onRename,
  children,
}: {
  name: string;
  renaming: boolean;
  /** The name stands behind an icon, or where one would be, and stays there. */
  indented?: boolean;
  /** Gets no blanks. Answers whether the name was taken. */
  onRename(name: string): Promise<boolean>;
  children(name: string): ReactNode;
}) {
  // Until the record has the new name, the row shows it all the same; otherwise the old one would flash up.
  const [given, setGiven] = useState<{ name: string; insteadOf: string }>();
  const shown = given?.insteadOf === name ? given.name : name;
  if (!renaming) return children(shown);

  async function commit(text: string) {
    if (text === "") return;
    setGiven({ name: text, insteadOf: name });
    if (!(await onRename(text))) setGiven(undefined);
  }

  return <NameField name={shown} indented={indented} onCommit={commit} />;
}

function NameField({
  name,
  indented,
  onCommit,
}: {
  name: string;
  indented: boolean;
  onCommit(name: string): void;
}) {
  const { t } = useTranslation("agent");
  const { endRename } = useRowActions();
  const [text, setText] = useState(name);
  return (
    <InlineRename
      aria-label={t("session.rename")}
      value={text}
      onValueChange={setText}
      onCommit={() => {
        endRename();
        onCommit(text.trim());
      }}
      onCancel={endRename}
      className={indented ? "pl-8" : ""}
    />
  );
}
