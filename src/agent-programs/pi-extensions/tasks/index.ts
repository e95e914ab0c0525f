/** Gives the model a task list, which the user sees as its plan. */
import type { AgentToolResult, ExtensionAPI, ExtensionContext } from "@earendil-works/pi-coding-agent";
import { tell } from "../../pi-talk.ts";

/**
 * A change builds a new task object and a new array instead of editing these in place, so a list
 * already handed out in a tool result stays as it was.
 */
interface Task {
  id: string;
  subject: string;
  description?: string;
  status: "pending" | "in_progress" | "completed";
}

interface TaskInput {
  taskId?: string;
  subject?: string;
  description?: string;
  status?: Task["status"] | "deleted";
}

interface TaskTool {
  name: string;
  description: string;
  properties: Record<string, object>;
  required: string[];
  /**
   * Hands back the very same array when nothing was changed and a new one otherwise, because
   * `execute` tells the two cases apart by identity.
   */
  run(tasks: Task[], input: TaskInput): { tasks: Task[]; says: string };
}

const TASK_ID = { type: "string", description: "The task's number, as TaskCreate gave it" };

const TOOLS: TaskTool[] = [
  {
    name: "TaskCreate",
    description:
      "Add a task to the plan that the user sees. Use it for work of three steps or more, before you begin.",
    properties: {
      subject: { type: "string", description: "What is to be done, in a few words" },
      description: { type: "string", description: "Details to remember" },
    },
    required: ["subject"],
    run(tasks, { subject = "", description }) {
      // One more than the highest number in use: tasks 1 and 3 give 4, and the gap stays open. The
      // 0 makes an empty list start at 1.
      const id = String(Math.max(0, ...tasks.map((task) => Number(task.id))) + 1);
      const task: Task = { id, subject, ...(description && { description }), status: "pending" };
      return { tasks: [...tasks, task], says: `Task ${id} is on the list.` };
    },
  },
  {
    name: "TaskUpdate",
    description:
      "Change a task of the plan. Set it to in_progress when you begin with it and to completed as soon as it is done.",
    properties: {
      taskId: TASK_ID,
      status: { type: "string", enum: ["pending", "in_progress", "completed", "deleted"] },
      subject: { type: "string" },
      description: { type: "string" },
    },
    required: ["taskId"],
    run(tasks, { taskId, status, ...changes }) {
      const task = find(tasks, taskId);
      const others = tasks.filter((one) => one !== task);
      if (status === "deleted") return { tasks: others, says: `Task ${taskId} is off the list.` };
      // Later spreads win. Fields that the input leaves out keep their old values, and a missing
      // status adds no key that would overwrite the old one with undefined.
      const changed = { ...task, ...changes, ...(status && { status }) };
      return { tasks: tasks.map((one) => (one === task ? changed : one)), says: describe(changed) };
    },
  },
  {
    name: "TaskList",
    description: "Read the tasks of the plan.",
    properties: {},
    required: [],
    run: (tasks) => ({ tasks, says: tasks.map(describe).join("\n") || "There are no tasks." }),
  },
  {
    name: "TaskGet",
    description: "Read one task of the plan with its details.",
    properties: { taskId: TASK_ID },
    required: ["taskId"],
    run(tasks, { taskId }) {
      const task = find(tasks, taskId);
      // Without a description the filter drops the blank line behind the headline as well.
      return { tasks, says: [describe(task), task.description].filter(Boolean).join("\n\n") };
    },
  },
];

export default function taskList(pi: ExtensionAPI): void {
  // Held once for each call of `taskList` and shared by the tools registered below. They read the
  // variable when they are called, so they see what session_start has put back.
  let tasks: Task[] = [];
  pi.on("session_start", (_event, context) => {
    tasks = rememberedTasks(context);
  });
  for (const { name, description, properties, required, run } of TOOLS) {
    pi.registerTool({
      name,
      label: name,
      description,
      parameters: { type: "object", properties, required },
      async execute(_id, input): Promise<AgentToolResult<{ tasks: Task[] }>> {
        // An unknown task id throws here, before anything is assigned, so a failed call leaves the
        // list untouched.
        const done = run(tasks, input as TaskInput);
        // TaskList and TaskGet return the array they were given, so reading sends no plan. A
        // change sends the whole list, not the difference.
        if (done.tasks !== tasks) {
          tasks = done.tasks;
          const entries = tasks.map(({ subject, status }) => ({ content: subject, status }));
          tell(pi.events, "plan", { entries });
        }
        // Reads carry the full list in their details too, and `rememberedTasks` restores it from
        // there.
        return { content: [{ type: "text", text: done.says }], details: { tasks } };
      },
    });
  }
}

/** The list lies in the session with the last call that touched it. */
function rememberedTasks({ sessionManager }: ExtensionContext): Task[] {
  const names = TOOLS.map(({ name }) => name);
  for (const entry of sessionManager.getBranch().reverse()) {
    if (entry.type !== "message" || entry.message.role !== "toolResult") continue;
    const { toolName, details } = entry.message;
    // A result without a list in its details is passed over for an earlier one. An emptied list is
    // still truthy, so it ends the search and older tasks don't come back.
    const tasks = names.includes(toolName) && (details as { tasks?: Task[] } | undefined)?.tasks;
    if (tasks) return tasks;
  }
  return [];
}

function find(tasks: Task[], id: string | undefined): Task {
  const task = tasks.find((one) => one.id === id);
  if (!task) throw new Error(`There is no task ${id}.`);
  return task;
}

function describe({ id, subject, status }: Task): string {
  return `${id}. [${status}] ${subject}`;
}
