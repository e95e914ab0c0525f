import { createContext, use, useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "#ui/button.tsx";
import { Textarea } from "#ui/textarea.tsx";

/** What a reader says about one line of a change. */
export interface DiffLineComment {
  path: string;
  /** Which text the line's number belongs to. */
  side: "old" | "new";
  line: number;
  /** The line itself. */
  content: string;
  comment: string;
}

export type TakeLineComment = (comment: DiffLineComment) => void;

/** Whoever takes comments on lines stands around everything that shows changes: `<LineCommentContext value={…}>`. */
export const LineCommentContext = createContext<TakeLineComment | undefined>(undefined);

/** Undefined where nobody takes them. */
export function useLineComment(): TakeLineComment | undefined {
  return use(LineCommentContext);
}

export function LineCommentEditor({ onAdd, onClose }: { onAdd(comment: string): void; onClose(): void }) {
  const { t } = useTranslation("markdown");
  const [text, setText] = useState("");
  const isBlank = text.trim() === "";

  function add() {
    if (isBlank) return;
    onAdd(text);
    onClose();
  }

  return (
    <div className="sticky left-0 flex w-[100cqw] flex-col gap-2 border-y bg-background px-3 py-2 font-sans text-sm">
      <Textarea
        autoFocus
        rows={2}
        value={text}
        onValueChange={setText}
        placeholder={t("diffCommentPlaceholder")}
        aria-label={t("diffCommentPlaceholder")}
        onKeyDown={(event) => {
          if (event.nativeEvent.isComposing) return;
          if (event.key === "Enter" && (event.ctrlKey || event.metaKey)) add();
          if (event.key !== "Escape") return;
          // What stands around the change must not close with it.
          event.stopPropagation();
          onClose();
        }}
      />
      <div className="flex justify-end gap-2">
        <Button size="xs" variant="ghost" onClick={onClose}>
          {t("diffCommentCancel")}
        </Button>
        <Button size="xs" disabled={isBlank} onClick={add}>
          {t("diffCommentAdd")}
        </Button>
      </div>
    </div>
  );
}
