/** Lets the model hand a task to a sub-agent: a session of its own, whose work the user can watch. */
import {
  type AgentToolResult,
  createAgentSession,
  DefaultResourceLoader,
  type ExtensionAPI,
  type ExtensionContext,
  getAgentDir,
  SessionManager,
  SettingsManager,
} from "@earendil-works/pi-coding-agent";
import { foldersIn } from "../../pi-path.ts";
import { tell } from "../../pi-talk.ts";
import { reportEdits } from "../file-history/report-edits.ts";
import { readSpecialists, type Specialist } from "./specialists.ts";

/**
 * Also the fallback for an unknown type. It names no tools and so has them all, and its empty
 * instructions add nothing to the system prompt.
 */
const GENERALIST: Specialist = {
  name: "general-purpose",
  description: "Searches, reads and works through tasks of several steps on its own",
  instructions: "",
};

export default function subAgents(pi: ExtensionAPI): void {
  // Read once, when the extension is loaded; the description, the enum and execute all use this
  // one list.
  const specialists = [GENERALIST, ...readSpecialists(foldersIn("PI_SUBAGENTS_AGENT_DIRS"))];
  pi.registerTool({
    name: "Agent",
    label: "Agent",
    description: [
      "Hand a task to a sub-agent. It knows nothing of this conversation, works on its own and answers once, at the end. Call it several times in one message to have tasks done side by side. There are:",
      ...specialists.map(({ name, description }) => `- ${name}: ${description}`),
    ].join("\n"),
    parameters: {
      type: "object",
      properties: {
        subagent_type: { type: "string", enum: specialists.map(({ name }) => name) },
        description: { type: "string", description: "The task in three to five words" },
        prompt: { type: "string", description: "Everything that the sub-agent has to know" },
      },
      required: ["subagent_type", "prompt"],
    },
    // Runs a whole session inside one tool call: its events go out on the parent's bus, and its
    // last text becomes the result. An error thrown here fails the call.
    async execute(toolCallId, input, signal, _onUpdate, context): Promise<AgentToolResult<undefined>> {
      const specialist = specialists.find(({ name }) => name === input.subagent_type) ?? GENERALIST;
      const session = await openSession(pi, specialist, context);
      const sessionId = session.sessionId;
      // Subscribed before the prompt, so that no event of the work is missed. The receiver tells
      // sub-agents apart by sessionId and finds the parent's call by toolCallId.
      session.subscribe((event) =>
        tell(pi.events, "subAgent", { sessionId, name: specialist.name, toolCallId, event }),
      );
      const stop = () => void session.abort();
      signal?.addEventListener("abort", stop);
      try {
        // The signal may have fired while the session was being opened. The listener would not
        // hear of that any more, so it is checked once here.
        signal?.throwIfAborted();
        await session.prompt(String(input.prompt));
        const last = session.messages.findLast((message) => message.role === "assistant");
        // Thrown so that the model sees a failed call and doesn't take half an answer for a whole
        // one.
        if (last?.stopReason === "error" || last?.stopReason === "aborted") {
          throw new Error(last.errorMessage ?? "The sub-agent was stopped.");
        }
        const text = session.getLastAssistantText() ?? "The sub-agent has ended without an answer.";
        return { content: [{ type: "text", text }], details: undefined };
      } finally {
        // Done after success and failure alike. The signal may outlive this call, and the
        // extensions must hear of the end before the session is disposed of.
        signal?.removeEventListener("abort", stop);
        await session.extensionRunner.emit({ type: "session_shutdown", reason: "quit" });
        session.dispose();
      }
    },
  });
}

async function openSession(pi: ExtensionAPI, { instructions, tools }: Specialist, context: ExtensionContext) {
  // Folder, model and thinking level come from the parent; its conversation does not.
  const { cwd, model, thinkingLevel, sessionManager } = context;
  const agentDir = getAgentDir();
  const settingsManager = SettingsManager.create(cwd, agentDir, { projectTrusted: true });
  // With the parent's bus, permission questions of the sub-agent reach the same listeners as the
  // parent's. Extensions are not searched for, just taken from the given paths, and edits are
  // reported under the parent's session id.
  const resourceLoader = new DefaultResourceLoader({
    cwd,
    agentDir,
    settingsManager,
    eventBus: pi.events,
    noExtensions: true,
    additionalExtensionPaths: foldersIn("PI_SUBAGENTS_EXTENSION_PATHS"),
    extensionFactories: [(child) => reportEdits(child, sessionManager.getSessionId())],
    additionalSkillPaths: foldersIn("PI_SUBAGENTS_SKILL_PATHS"),
    appendSystemPrompt: instructions ? [instructions] : [],
    noThemes: true,
  });
  await resourceLoader.reload();
  // Loading collects its errors instead of throwing them. The first one ends the attempt, since
  // the missing extension might be the one that asks for permission.
  const [failure] = resourceLoader.getExtensions().errors;
  if (failure) throw new Error(`The extension ${failure.path} could not be loaded: ${failure.error}`);
  // The history stays in memory and leaves no session file. Model and tools are left out when
  // absent, so that the defaults apply.
  const { session } = await createAgentSession({
    cwd,
    agentDir,
    settingsManager,
    resourceLoader,
    sessionManager: SessionManager.inMemory(cwd),
    thinkingLevel,
    ...(model && { model }),
    ...(tools && { tools }),
  });
  // Starts the extensions, which has to happen before the first prompt.
  await session.bindExtensions({});
  return session;
}
