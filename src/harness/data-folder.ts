/** Where everything that the program keeps for its user lies. These functions only form paths and create nothing. */
import { homedir } from "node:os";
import { join } from "node:path";

export function resolveOrvekDir(folder?: string): string {
  return folder ?? join(homedir(), ".orvek");
}

export type OrvekPaths = ReturnType<typeof orvekPaths>;

export function orvekPaths(orvekDir: string) {
  const at = (...names: string[]) => join(orvekDir, ...names);
  return {
    skillsDir: at("skills"),
    /** Shared by host and service. */
    registryFile: at("settings.json"),
    workspacesDir: at("workspaces"),
    cronsDir: at("crons"),
    dbDir: at("data"),
    dbFile: at("data", "orvek.db"),
    fileHistoryDir: at("file-history"),
    agentEventOutboxDir: at("agent-event-outbox"),
    runtimeDir: at("runtime"),
    claudeConfigDir: at("runtime", ".claude"),
    opencodeConfigDir: at("runtime", ".opencode"),
    kelvoraConfigDir: at("runtime", ".kelvora"),
    piConfigDir: at("runtime", ".pi"),
    defaultAgentSkillsDir: at("runtime", ".agents", "skills"),
    specialistsDir: at("agents"),
    defaultAgentAgentsDir: at("runtime", ".agents", "agents"),
    ...pluginPaths(orvekDir),
  };
}

/** Staging, previous and data folders lie beside the installed ones, so that a rename can swap them. */
export function pluginPaths(orvekDir: string) {
  const at = (...names: string[]) => join(orvekDir, "plugin", ...names);
  return {
    pluginRoot: (id: string) => at(id),
    pluginSkillsDir: (id: string) => at(id, "skills"),
    pluginAgentsDir: (id: string) => at(id, "agents"),
    pluginStagingRoot: (id: string) => at(`.staging-${id}`),
    pluginPreviousRoot: (id: string) => at(`.previous-${id}`),
    pluginDataDir: (id: string) => at(`.data-${id}`),
    pluginModelsFile: (id: string) => at(`.data-${id}`, "models.json"),
    skillPacksDir: join(orvekDir, "skill-packs"),
  };
}
