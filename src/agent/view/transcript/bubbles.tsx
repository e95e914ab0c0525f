import { type ReactNode, useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import type { AssistantMessage } from "#service-api/messages.ts";
import { Button } from "#ui/button.tsx";
import { classNames } from "#ui/class-names.ts";
import { ChatMarkdown } from "./chat-markdown.tsx";
import type { EditedFileDiff } from "./edited-files.ts";
import { EditedFilesCard } from "./edited-files-card.tsx";
import { MessageFooter } from "./message-footer.tsx";
import { endedBadly } from "./turns.ts";

export function AssistantBubble({
  message,
  streaming,
  showStopHint = true,
  editedFiles = [],
}: {
  message: AssistantMessage;
  streaming: boolean;
  showStopHint?: boolean;
  editedFiles?: EditedFileDiff[];
}) {
  const stopped = showStopHint && endedBadly(message);
  return (
    <article className="group/message">
      {message.content && <ChatMarkdown text={message.content} incremental textGrowing={streaming} />}
      {!streaming && (
        <>
          {editedFiles.length > 0 && <EditedFilesCard files={editedFiles} />}
          {(message.isFinal || stopped) && <MessageFooter message={message} stopped={stopped} />}
        </>
      )}
    </article>
  );
}

/** A line of the program itself, for example why a prompt could not be sent. */
export function SystemBubble({ children }: { children: string }) {
  return (
    <div role="alert" className="rounded-lg bg-destructive/8 px-3.5 py-2.5 text-destructive">
      <ChatMarkdown text={children} size="compact" />
    </div>
  );
}

export function UserBubble({ children, failed = false }: { children: string; failed?: boolean }) {
  return (
    <div
      className={classNames(
        "ml-auto w-fit max-w-3/4 rounded-2xl bg-secondary px-3.5 py-[9px] text-base",
        failed && "opacity-60",
      )}
    >
      <UserMessageBody>{children}</UserMessageBody>
    </div>
  );
}

/** Two lines of a prompt; the rest unfolds. */
function UserMessageBody({ children }: { children: string }): ReactNode {
  const { t } = useTranslation("agent");
  const [expanded, setExpanded] = useState(false);
  const [overflowing, setOverflowing] = useState(false);
  const text = useRef<HTMLDivElement>(null);

  useEffect(() => {
    const element = text.current;
    if (expanded || !element) return;
    // Its first call comes with the first layout. Asking for sizes earlier would lay out a long transcript once for
    // each of its prompts.
    const observer = new ResizeObserver(() =>
      setOverflowing(element.scrollHeight - element.clientHeight > 1),
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, [expanded]);

  return (
    <>
      <div
        ref={text}
        dir="auto"
        className={classNames("whitespace-pre-wrap [overflow-wrap:anywhere]", !expanded && "line-clamp-2")}
      >
        {children}
      </div>
      {overflowing && (
        <Button
          variant="link"
          className="mt-0.5 text-muted-foreground text-xs hover:text-foreground"
          onClick={() => setExpanded(!expanded)}
        >
          {t(expanded ? "chat.collapse" : "chat.expand")}
        </Button>
      )}
    </>
  );
}
