/*
 * Draws the messages of a conversation: the agent's answers, the program's own notices and the
 * user's prompts, all through ChatMarkdown. An answer grows while it streams and gets its result
 * cards and footer only afterwards. A prompt turns commands, files and context into chips and is
 * cut to two lines until the reader unfolds it.
 */
import { type ReactNode, useEffect, useMemo, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import type { MarkdownComponents } from "#rich-text/markdown/markdown.tsx";
import type { AssistantMessage } from "#service-api/messages.ts";
import { Button } from "#ui/button.tsx";
import { classNames } from "#ui/class-names.ts";
import { CHAT_COMPONENTS, ChatMarkdown } from "./chat-markdown.tsx";
import { MentionChip, SlashCommandChip } from "./message-chips.tsx";
import { MessageFooter } from "./message-footer.tsx";
import { TurnResultCards, type TurnResults } from "./turn-results.tsx";
import { endedBadly } from "./turns.ts";

export function AssistantBubble({
  message,
  streaming,
  showStopHint = true,
  results,
}: {
  message: AssistantMessage;
  streaming: boolean;
  showStopHint?: boolean;
  results?: TurnResults;
}) {
  // A bad end brings up the footer even on a message that isn't final, unless the caller has
  // switched the hint off.
  const stopped = showStopHint && endedBadly(message);
  return (
    <article className="group/message">
      {message.content && <ChatMarkdown text={message.content} incremental textGrowing={streaming} />}
      {!streaming && (
        <>
          {results && <TurnResultCards {...results} />}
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

export function UserBubble({
  children,
  skills,
  failed = false,
}: {
  children: string;
  /** The commands that the agent knows; without a list every command counts as one. */
  skills?: readonly string[];
  failed?: boolean;
}) {
  return (
    <div
      className={classNames(
        "ml-auto w-fit max-w-3/4 rounded-2xl bg-secondary px-3.5 py-[9px] text-base",
        failed && "opacity-60",
      )}
    >
      <UserMessageBody skills={skills}>{children}</UserMessageBody>
    </div>
  );
}

/**
 * Kept outside the component, like the options below, so that each rendering hands over the same
 * object.
 */
const USER_MESSAGE_FEATURES = { slashCommand: true, atFile: true, contextInfo: true };
/** People press Enter where they want a new line. */
const USER_MESSAGE_OPTIONS = { linkify: false, breaks: true };

function userMessageTokens(skills?: readonly string[]): MarkdownComponents["tokens"] {
  return {
    // An empty list is still a list: every command is then written as plain text, such as "/name",
    // and only a missing list turns them all into chips.
    slash_command: ({ name }) =>
      !skills || skills.includes(name) ? <SlashCommandChip name={name} /> : `/${name}`,
    // "src/app/main.ts" is shown as "main.ts", with the full path in the title. A path that ends
    // in a slash has an empty last part, so it is shown whole.
    at_file: ({ path }) => <MentionChip title={path}>{path.split("/").at(-1) || path}</MentionChip>,
    context_info: ({ label, text }) => <MentionChip title={text}>{label}</MentionChip>,
  };
}

/** Two lines of a prompt; the rest unfolds. */
function UserMessageBody({ children, skills }: { children: string; skills?: readonly string[] }): ReactNode {
  const { t } = useTranslation("agent");
  const [expanded, setExpanded] = useState(false);
  const [overflowing, setOverflowing] = useState(false);
  const text = useRef<HTMLDivElement>(null);
  // The chat's own components are spread in because this set replaces ChatMarkdown's default;
  // without them links would lose TextLink. The memo holds only as long as the caller passes the
  // same skills array.
  const components = useMemo(() => ({ ...CHAT_COMPONENTS, tokens: userMessageTokens(skills) }), [skills]);

  useEffect(() => {
    const element = text.current;
    // Measured only while folded. Unfolded text has no clamp and so no overflow, and measuring it
    // would hide the button that folds it again. The one pixel of tolerance above absorbs rounded
    // sizes: 41 against 40 doesn't count, 60 against 40 does.
    if (expanded || !element) return;
    // Its first call comes with the first layout. Asking for sizes earlier would lay out a long transcript once for
    // each of its prompts.
    const observer = new ResizeObserver(() =>
      setOverflowing(element.scrollHeight - element.clientHeight > 1),
    );
    observer.observe(element);
    // Unfolding or unmounting ends the observer; folding again starts a new one.
    return () => observer.disconnect();
  }, [expanded]);

  return (
    <>
      <div
        ref={text}
        className={classNames("[overflow-wrap:anywhere]", !expanded && "line-clamp-2 max-h-[2lh]")}
      >
        <ChatMarkdown
          text={children}
          size="compact"
          className="text-base!"
          components={components}
          features={USER_MESSAGE_FEATURES}
          markdownOptions={USER_MESSAGE_OPTIONS}
        />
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
