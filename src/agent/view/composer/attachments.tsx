/*
 * Keeps the files of a draft in the draft store, uploads them to the service, and draws them as
 * removable chips with image previews. The list and each file's status live in the store, not in
 * the hook, so every component that calls the hook with the same draft id works on the same files.
 * A file starts as "pending", and upload moves it through "uploading" to "done" or "error", which
 * the chips then show.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { fileIconFor } from "#file/file-kinds.ts";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { useAcpTransport } from "#service-client/client-context.ts";
import { AttachmentCard } from "#ui/attachment-card.tsx";
import { toast } from "#ui/toast.tsx";
import { type ComposerAttachment, useDraftStore } from "../../stores/draft-store.ts";
import { isUploadableFile } from "./uploadable-files.ts";

/** The files of a draft, from the moment when they are chosen until the service has them. */
export function useComposerAttachments(draftId: string) {
  const { t } = useTranslation("agent");
  const { uploadFile } = useAcpTransport();
  const attachments = useDraftStore((state) => state.getDraft(draftId).files);

  // Reads the list from the store at the time of the edit, not from the last render. An upload
  // patches files long after it began, and by then a list held from a render could drop files that
  // were added meanwhile.
  function change(edit: (files: readonly ComposerAttachment[]) => ComposerAttachment[]) {
    const { getDraft, changeDraft } = useDraftStore.getState();
    changeDraft(draftId, { files: edit(getDraft(draftId).files) });
  }
  // An id that is no longer in the list changes nothing.
  const patch = (id: string, fields: Partial<ComposerAttachment>) =>
    change((files) => files.map((each) => (each.id === id ? { ...each, ...fields } : each)));

  return {
    attachments,
    add: (files: readonly File[]) =>
      change((before) => [
        ...before,
        ...files.filter(({ name }) => isUploadableFile(name)).map(toAttachment),
      ]),
    remove: (id: string) => change((files) => files.filter((each) => each.id !== id)),
    /** Answers where the service keeps them. When one fails, that is told, all stay, and the answer is undefined. */
    async upload(conversationId: string): Promise<string[] | undefined> {
      const paths: string[] = [];
      // One after another, so the paths come back in the order of the files.
      for (const { id, name, file, storedPath } of useDraftStore.getState().getDraft(draftId).files) {
        // A file with a path was stored by an earlier try. If the second of three fails, the next
        // call reuses the first one's path and sends only the second and third.
        if (!storedPath) patch(id, { status: "uploading" });
        try {
          const path = storedPath ?? (await uploadFile(conversationId, file)).absPath;
          patch(id, { status: "done", storedPath: path });
          paths.push(path);
        } catch (error) {
          patch(id, { status: "error" });
          toast.error(t("chat.attachFailed", { name }), { description: getErrorMessage(error) });
          return undefined;
        }
      }
      return paths;
    },
  };
}

/**
 * Browsers offer randomUUID only in secure contexts, hence the id made of time and chance. The
 * type is empty when the browser doesn't recognise the file.
 */
function toAttachment(file: File): ComposerAttachment {
  return {
    id: crypto.randomUUID?.() ?? `att-${Date.now()}-${Math.random().toString(36).slice(2)}`,
    file,
    name: file.name,
    mimeType: file.type || "application/octet-stream",
    size: file.size,
    status: "pending",
  };
}

export function AttachmentChips({
  attachments,
  onRemove,
}: {
  attachments: readonly ComposerAttachment[];
  onRemove(id: string): void;
}) {
  if (attachments.length === 0) return null;
  return (
    <div className="flex max-h-40 flex-wrap gap-2 overflow-y-auto px-3 pt-3 pb-1">
      {attachments.map((attachment) => (
        <AttachmentChip key={attachment.id} attachment={attachment} onRemove={onRemove} />
      ))}
    </div>
  );
}

function AttachmentChip({
  attachment: { id, file, name, mimeType, status },
  onRemove,
}: {
  attachment: ComposerAttachment;
  onRemove(id: string): void;
}) {
  const { t } = useTranslation("agent");
  const [previewUrl, setPreviewUrl] = useState<string>();
  useEffect(() => {
    if (!file.type.startsWith("image/")) return;
    // The URL keeps the file's data alive until it is revoked. Patches keep the same File object,
    // so a change of status doesn't make a new one.
    const url = URL.createObjectURL(file);
    setPreviewUrl(url);
    return () => URL.revokeObjectURL(url);
  }, [file]);
  return (
    <AttachmentCard
      name={name}
      detail={mimeType}
      icon={fileIconFor(name)}
      previewUrl={previewUrl}
      state={status === "pending" ? "idle" : status}
      onRemove={status === "uploading" ? undefined : () => onRemove(id)}
      removeLabel={t("chat.close")}
    />
  );
}
