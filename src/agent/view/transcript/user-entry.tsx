import { fileIconFor } from "#file/file-kinds.ts";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";
import type { MessageAttachment, UserMessage } from "#service-api/messages.ts";
import { pluginEventChannel } from "#transcript/message-origin.ts";
import { AttachmentCard } from "#ui/attachment-card.tsx";
import { usePresentation } from "../tool-calls/presentation.tsx";
import { UserBubble } from "./bubbles.tsx";
import { splitFileName } from "./outputs-summary.tsx";

/** A prompt with its files, or what a plug-in has said in the user's name. */
export function UserEntry({ message }: { message: UserMessage }) {
  const { content, status, attachments = [], origin } = message;
  const { commands } = usePresentation();
  const text = withoutFileNames(content, attachments);
  const entry = (
    <>
      {attachments.length > 0 && <UserAttachments attachments={attachments} />}
      {text && (
        <UserBubble failed={status === "error"} skills={commands}>
          {text}
        </UserBubble>
      )}
    </>
  );
  const plugin = pluginEventChannel(origin);
  const own = plugin ? pluginUiRegistry.byKey("userMessage", plugin) : undefined;
  return own ? <own.Component content={content} defaultMessage={entry} /> : entry;
}

/** Agents that keep only the text of a prompt get the names of its files behind it. */
function withoutFileNames(content: string, attachments: MessageAttachment[]): string {
  const names = `\n\n📎 ${attachments.map(({ name }) => name).join(", ")}`;
  return attachments.length > 0 && content.endsWith(names) ? content.slice(0, -names.length) : content;
}

function UserAttachments({ attachments }: { attachments: MessageAttachment[] }) {
  const { openFile, canOpenFile } = usePresentation();
  return (
    <div className="mb-2 flex flex-wrap justify-end gap-2 p-px">
      {attachments.map(({ path, name }, index) => {
        const { title, subtitle } = splitFileName(name);
        const opens = openFile && path && canOpenFile?.(path) !== false;
        return (
          <AttachmentCard
            // biome-ignore lint/suspicious/noArrayIndexKey: two files may have one name, and none a path yet
            key={index}
            icon={fileIconFor(name)}
            name={title}
            detail={subtitle}
            state={path ? "done" : "uploading"}
            onOpen={opens ? () => openFile(path) : undefined}
          />
        );
      })}
    </div>
  );
}
