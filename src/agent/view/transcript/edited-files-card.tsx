/*
 * Shows the files a turn has changed, with line counts for each and for all together. The first
 * three rows are visible and a button unfolds the rest. Diffs open through the presentation's
 * openDiff, either all at once from the header or one file from its row; where openDiff is
 * missing, the card only informs.
 */
import { ChevronDown, Files } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { DiffStat } from "#rich-text/diff/diff-stat.tsx";
import { Button } from "#ui/button.tsx";
import { classNames } from "#ui/class-names.ts";
import { Icon } from "#ui/icon.tsx";
import { usePresentation } from "../tool-calls/presentation.tsx";
import type { EditedFileDiff } from "./edited-files.ts";

const EDITED_FILES_VISIBLE = 3;

/** The code that a turn has changed. Its lines open beside the conversation. */
export function EditedFilesCard({ files }: { files: EditedFileDiff[] }) {
  const { t } = useTranslation("agent");
  const { openDiff } = usePresentation();
  const [all, setAll] = useState(false);
  // Five files leave 2 hidden. With three or fewer this is zero or negative, and the button is
  // left out.
  const hidden = files.length - EDITED_FILES_VISIBLE;
  // A file may be listed without a diff, for example when it was too large to compare. It stays in
  // the rows and the count but isn't handed to openDiff.
  const withDiffs = files.filter((file) => file.diffs.length > 0);
  // The totals in the header cover all files, also the folded ones. Rows are keyed by path, so
  // each path may occur only once in the list.
  return (
    <section aria-label={t("chat.editedFiles")} className="mt-4 rounded-lg border">
      <div className="flex h-10 items-center gap-2 border-b pr-1.5 pl-3">
        <Icon of={Files} className="text-muted-foreground" />
        <span className="font-medium">{t("chat.editedFilesCount", { count: files.length })}</span>
        <DiffStat
          additions={files.reduce((sum, file) => sum + file.additions, 0)}
          deletions={files.reduce((sum, file) => sum + file.deletions, 0)}
        />
        {openDiff && withDiffs.length > 0 && (
          <Button size="sm" variant="ghost" className="ml-auto" onClick={() => openDiff(withDiffs)}>
            {t("chat.editedFilesReview")}
          </Button>
        )}
      </div>
      <div className="p-1">
        {files.slice(0, all ? undefined : EDITED_FILES_VISIBLE).map((file) => (
          <EditedFileRow key={file.path} file={file} onOpen={openDiff && (() => openDiff([file]))} />
        ))}
        {hidden > 0 && (
          <Button
            variant="ghost"
            size="sm"
            className="font-normal text-muted-foreground"
            aria-expanded={all}
            onClick={() => setAll(!all)}
          >
            {all ? t("chat.collapseFiles") : t("chat.showMoreFiles", { count: hidden })}
            <Icon
              of={ChevronDown}
              size={12}
              className={classNames("transition-[rotate]", all && "rotate-180")}
            />
          </Button>
        )}
      </div>
    </section>
  );
}

/**
 * A row can be clicked only if there is both a handler and a diff to show. The hover colour
 * applies to enabled rows alone, so the others don't look as if they would open.
 */
function EditedFileRow({ file, onOpen }: { file: EditedFileDiff; onOpen?: () => void }) {
  return (
    <button
      type="button"
      title={file.path}
      disabled={!onOpen || file.diffs.length === 0}
      onClick={onOpen}
      className="hover-fade flex h-7 w-full items-center gap-2 rounded-sm px-2 text-left enabled:hover:bg-tint/5"
    >
      <span className="min-w-0 flex-1 truncate">{file.name}</span>
      <DiffStat additions={file.additions} deletions={file.deletions} />
    </button>
  );
}
