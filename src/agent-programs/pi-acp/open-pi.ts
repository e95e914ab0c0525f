import { type McpServer, RequestError } from "@agentclientprotocol/sdk";
import type { AgentSession, EventBusController } from "@earendil-works/pi-coding-agent";
import { foldersIn } from "../pi-path.ts";
import { listen } from "../pi-talk.ts";
import { loadPi } from "./pi.ts";
import { toolServerConfigs } from "./tool-servers.ts";

export interface PiRequest {
  cwd: string;
  servers: McpServer[];
  /** An earlier session to go on with. */
  resume?: string;
}

/** A session of Pi with everything that the program gives it: identity, skills, tool servers, extensions. */
export async function openPi(
  { cwd, servers, resume }: PiRequest,
  bus: EventBusController,
): Promise<AgentSession> {
  const pi = await loadPi();
  const sessionManager = resume ? await findSession(cwd, resume) : pi.SessionManager.create(cwd);
  listen(bus, "toolServers", ({ take }) => take(toolServerConfigs(servers)));
  const services = await pi.createAgentSessionServices({
    cwd,
    // No agent is started before the user trusts the folder.
    settingsManager: pi.SettingsManager.create(cwd, pi.getAgentDir(), { projectTrusted: true }),
    resourceLoaderOptions: {
      eventBus: bus,
      additionalExtensionPaths: foldersIn("ORVEK_PI_EXTENSION_DIRS"),
      additionalSkillPaths: foldersIn("ORVEK_PI_SKILL_DIRS"),
      appendSystemPrompt: foldersIn("ORVEK_PI_SYSTEM_PROMPT_FILE"),
      noThemes: true,
    },
  });
  // Without its permission rules Pi would do everything unasked. It can do without what a project brings.
  const ours = foldersIn("ORVEK_PI_EXTENSION_DIRS");
  const failure = services.resourceLoader
    .getExtensions()
    .errors.find(({ path }) => ours.some((folder) => path.startsWith(folder)));
  if (failure) throw new Error(`Pi's extension ${failure.path} could not be loaded: ${failure.error}`);

  const { modelRuntime, settingsManager } = services;
  const model = modelRuntime.getModel(
    settingsManager.getDefaultProvider() ?? "",
    settingsManager.getDefaultModel() ?? "",
  );
  // The user's present choice, and not the one with which an earlier session began.
  const { session } = await pi.createAgentSessionFromServices({
    services,
    sessionManager,
    ...(model && { model }),
  });
  return session;
}

async function findSession(cwd: string, id: string) {
  const { SessionManager } = await loadPi();
  const file = SessionManager.findById(cwd, id);
  if (!file) throw RequestError.sessionNotFound(id);
  return SessionManager.open(file, undefined, cwd);
}
