import { Circle, CircleCheck, CircleDashed } from "lucide-react";
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { turnOutcome } from "#transcript/message-readers.ts";
import type { Todo } from "#transcript/tool-calls/todos.ts";
import { findTurnAnswer } from "#transcript/turn-end.ts";
import { classNames } from "#ui/class-names.ts";
import { CollapsibleSection } from "#ui/collapsible-section.tsx";
import { Disclosure, DisclosurePanel, DisclosureTrigger } from "#ui/disclosure.tsx";
import { Icon } from "#ui/icon.tsx";
import { ScrollArea } from "#ui/scroll-area.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { useMessageStore } from "../../stores/message-store.ts";
import { useProcessingState } from "../processing-state.ts";
import { deriveTodos } from "./todos.ts";

/** Whether the panel has anything to show. */
export function useHasPanelContent(conversationId: string): boolean {
  // The answer alone is what draws the page anew, not every word of the conversation.
  return useMessageStore((state) => deriveTodos(state.getMessages(conversationId)).length > 0);
}

/** What a conversation is about, beside it. */
export function WorkspaceSidePanel({
  conversationId,
  className,
}: {
  conversationId: string;
  className?: string;
}) {
  return (
    <ScrollArea role="complementary" className={classNames("w-72 shrink-0 px-3 py-2.5", className)}>
      <TodosSection conversationId={conversationId} />
    </ScrollArea>
  );
}

function useTodos(conversationId: string): Todo[] {
  const messages = useMessageStore((state) => state.getMessages(conversationId));
  return useMemo(() => deriveTodos(messages), [messages]);
}

function TodosSection({ conversationId }: { conversationId: string }) {
  const { t } = useTranslation("agent");
  const [collapsed, setCollapsed] = useState(false);
  const todos = useTodos(conversationId);
  const stopped = useMessageStore((state) => {
    const messages = state.getMessages(conversationId);
    const answer = messages[findTurnAnswer(messages)];
    const outcome = answer?.type === "assistant" && turnOutcome(answer);
    return outcome === "interrupted" || outcome === "failed";
  });
  const { effectiveProcessing } = useProcessingState(conversationId);
  const done = todos.filter((todo) => todo.status === "completed");
  const open = todos.filter((todo) => todo.status !== "completed");
  return (
    <CollapsibleSection
      label={t("workspace.todos")}
      collapsed={collapsed}
      onToggle={() => setCollapsed(!collapsed)}
      actions={<span className="pr-1 font-normal tabular-nums">{`${done.length}/${todos.length}`}</span>}
    >
      {open.map((todo) => (
        <TodoRow key={todo.content} todo={todo} stopped={stopped} working={effectiveProcessing} />
      ))}
      {stopped && open.some((todo) => todo.status === "in_progress") && (
        <p className="px-2 py-1 text-pretty text-muted-foreground text-xs">{t("workspace.todosStopped")}</p>
      )}
      {done.length > 0 && (
        <Disclosure>
          <DisclosureTrigger
            chevron
            className="hover-fade flex h-7 w-full items-center gap-2 rounded-sm px-2 text-muted-foreground hover:bg-tint/5"
          >
            <Icon of={CircleCheck} className="text-success" />
            <span className="flex-1">{t("workspace.todosDone", { count: done.length })}</span>
          </DisclosureTrigger>
          <DisclosurePanel>
            {done.map((todo) => (
              <TodoRow key={todo.content} todo={todo} stopped={stopped} />
            ))}
          </DisclosurePanel>
        </Disclosure>
      )}
    </CollapsibleSection>
  );
}

const TODO_STATUS_STYLES = {
  completed: { icon: CircleCheck, iconClass: "text-success", text: "text-muted-foreground line-through" },
  in_progress: { icon: CircleDashed, iconClass: "text-success", text: "font-medium" },
  pending: { icon: Circle, iconClass: "", text: "text-muted-foreground" },
};

/** Turns only while somebody works on it. */
function TodoRow({ todo, stopped, working = false }: { todo: Todo; stopped: boolean; working?: boolean }) {
  const { icon, iconClass, text } = TODO_STATUS_STYLES[todo.status];
  return (
    <div className="flex h-7 items-center gap-2 px-2 text-muted-foreground">
      {working && todo.status === "in_progress" ? (
        <span className="grid size-4 shrink-0 place-items-center">
          <Spinner className="text-success" />
        </span>
      ) : (
        <Icon of={icon} className={stopped ? "" : iconClass} />
      )}
      <TruncatedText
        tooltipSide="left"
        className={classNames("text-foreground", text, stopped && "text-muted-foreground")}
      >
        {todo.content}
      </TruncatedText>
    </div>
  );
}
