import { Circle, CircleCheck, CircleDashed } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { Todo } from "#transcript/tool-calls/todos.ts";
import { classNames } from "#ui/class-names.ts";
import { DisclosureChevron } from "#ui/disclosure.tsx";
import { Icon } from "#ui/icon.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { useProcessingState } from "../processing-state.ts";
import { useWasStopped } from "./conversation-lists.ts";
import { emptyRow, type PanelRow, type PanelSection } from "./panel-rows.tsx";

/** What is still to do stands first; what is done is counted and unfolds. */
export function useTodoRows(conversationId: string, todos: Todo[], section: PanelSection): PanelRow[] {
  const { t } = useTranslation("agent");
  const [showsDone, setShowsDone] = useState(false);
  const stopped = useWasStopped(conversationId);
  const { effectiveProcessing: working } = useProcessingState(conversationId);
  const done = todos.filter((todo) => todo.status === "completed");
  const open = todos.filter((todo) => todo.status !== "completed");
  const rowsOf = (some: Todo[], state: string) =>
    some.map((todo, index) => ({
      key: `todos:${state}:${index}`,
      content: <TodoRow todo={todo} stopped={stopped && !working} working={working} />,
    }));

  const rows: PanelRow[] = rowsOf(open, "open");
  if (stopped && !working && open.some((todo) => todo.status === "in_progress"))
    rows.push({
      key: "todos:stopped",
      content: (
        <p className="px-2 py-1 text-pretty text-muted-foreground text-xs">{t("workspace.todosStopped")}</p>
      ),
    });
  if (done.length > 0)
    rows.push({
      key: "todos:done",
      content: (
        <button
          type="button"
          aria-expanded={showsDone}
          data-panel-open={showsDone || undefined}
          onClick={() => setShowsDone(!showsDone)}
          className="group/trigger hover-fade -outline-offset-2 flex h-7 w-full items-center gap-2 rounded-sm px-2 text-left text-muted-foreground hover:bg-tint/5"
        >
          <Icon of={CircleCheck} className="text-success" />
          <span className="flex-1">{t("workspace.todosDone", { count: done.length })}</span>
          <DisclosureChevron />
        </button>
      ),
    });
  if (showsDone) rows.push(...rowsOf(done, "done"));
  if (todos.length === 0)
    rows.push(emptyRow("todos", t("workspace.todosEmpty"), t("workspace.todosEmptyDesc")));

  return section(
    {
      key: "todos",
      label: t("workspace.todos"),
      end: todos.length > 0 && `${done.length}/${todos.length}`,
    },
    rows,
    { foldedAtFirst: todos.length === 0 },
  );
}

const TODO_STATUS_STYLES = {
  completed: { icon: CircleCheck, iconClass: "text-success", text: "text-muted-foreground line-through" },
  in_progress: { icon: CircleDashed, iconClass: "text-success", text: "font-medium" },
  pending: { icon: Circle, iconClass: "", text: "text-muted-foreground" },
};

/** Turns only while somebody works on it. */
function TodoRow({ todo, stopped, working }: { todo: Todo; stopped: boolean; working: boolean }) {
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
