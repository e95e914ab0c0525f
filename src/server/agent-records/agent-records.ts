import { randomUUID } from "node:crypto";
import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";
import type { AgentDescriptor } from "#harness-contract/agents.ts";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type {
  AgentConfig,
  AgentConfigInput,
  AgentListItem,
  SessionInfo,
} from "#service-api/conversations.ts";
import { hasOwnModel } from "../agents/agent-environment.ts";
import type { AgentRunner } from "../agents/port.ts";
import type { AgentRecordStore } from "./store.ts";

export type AgentRecords = ReturnType<typeof createAgentRecords>;

export interface AgentRecordsOptions {
  /** The agents that come with the program, in the order in which they are shown. */
  shipped: AgentDescriptor[];
  defaultIds: readonly string[];
  store: AgentRecordStore;
  runner: AgentRunner;
  /** Changes whenever an agent has to be asked anew. */
  environmentOf(agent: AgentDescriptor): string;
  /** No agent is started in a folder that has any. */
  unapprovedSettings(folder: string): string[];
  /** Makes a change that agents at work hear of after their turn. */
  changeEnvironment(change: () => void): Promise<unknown>;
}

/** The agents that the user can talk to. */
export function createAgentRecords({
  shipped,
  defaultIds,
  store,
  runner,
  environmentOf,
  unapprovedSettings,
  changeEnvironment,
}: AgentRecordsOptions) {
  /** By agent and folder. */
  const offers = new Map<string, { environment: string; info: SessionInfo }>();

  const isShipped = (id: string) => shipped.some((agent) => agent.id === id);
  const all = () => [...shipped, ...store.own().filter(({ id }) => !isShipped(id))];
  const find = (id: string | undefined) => all().find((agent) => agent.id === id);

  function existing(id: string): AgentDescriptor {
    const agent = find(id);
    if (!agent) throw new ServiceFailure(404, "This agent no longer exists.", { code: "agent_gone" });
    return agent;
  }

  function requireOwn(id: string): void {
    const { name } = existing(id);
    if (isShipped(id))
      throw new ServiceFailure(403, `${name} belongs to the program and stays as it is.`, {
        code: "agent_fixed",
        values: { agent: name },
      });
  }

  function toConfig(agent: AgentDescriptor): AgentConfig {
    const { id, name, command, args, env, appendSystemPrompt } = agent;
    return {
      id,
      name,
      command,
      args,
      env,
      ...(appendSystemPrompt && { appendSystemPrompt }),
      agent_source: isShipped(id) ? "builtin" : "user",
      active: id === activeId(),
    };
  }

  function activeId(): string | undefined {
    const available = all()
      .filter(isAvailable)
      .map(({ id }) => id);
    const wanted = [store.activeId(), ...defaultIds];
    return wanted.find((id) => id !== undefined && available.includes(id)) ?? available[0];
  }

  return {
    find,
    activeId,

    list(): AgentListItem[] {
      const active = activeId();
      return all().map((agent) => ({
        id: agent.id,
        backend: agent.id,
        name: agent.name,
        available: isAvailable(agent),
        active: agent.id === active,
        ...(agent.envStrategy && { envStrategy: agent.envStrategy }),
      }));
    },

    /** As the user can look at them and, where they are his own, change them. */
    configs: (): AgentConfig[] => all().map(toConfig),

    create(input: AgentConfigInput): AgentConfig {
      const agent = { ...input, id: randomUUID() };
      store.add(agent);
      return toConfig(agent);
    },

    async update(id: string, input: AgentConfigInput): Promise<AgentConfig> {
      requireOwn(id);
      const agent = { ...input, id };
      await changeEnvironment(() => store.replace(agent));
      return toConfig(agent);
    },

    async remove(id: string): Promise<void> {
      requireOwn(id);
      await changeEnvironment(() => store.remove(id));
    },

    /** Those whose own variables stand above the model settings. */
    namesWithOwnModel: () =>
      all()
        .filter(hasOwnModel)
        .map(({ name }) => name),

    activate(id: string): void {
      const agent = existing(id);
      const { name, command } = agent;
      if (!isAvailable(agent))
        throw new ServiceFailure(409, `${name} could not be started: there is no program "${command}".`, {
          code: "agent_program_missing",
          values: { agent: name, command },
        });
      store.setActiveId(id);
    },

    /** Proves that the agent can be started. */
    initialize: async (id: string): Promise<void> => runner.initialize(existing(id)),

    /**
     * What a conversation in this folder would offer. Whoever asks will probably begin one, so the agent is made ready
     * each time, but waited for only the first time. Until the folder is trusted, the answer is that of an empty one.
     */
    async sessionInfo(id: string, wanted: string | undefined, signal?: AbortSignal): Promise<SessionInfo> {
      const agent = existing(id);
      const folder = wanted && unapprovedSettings(wanted).length === 0 ? wanted : undefined;
      const environment = environmentOf(agent);
      const key = JSON.stringify([id, folder]);
      const present = runner.sessionInfo(agent, folder, signal).then(
        (info) => {
          offers.set(key, { environment, info });
          return info;
        },
        (error) => {
          // The next who asks is told.
          offers.delete(key);
          throw error;
        },
      );
      const known = offers.get(key);
      if (known?.environment !== environment) return present;
      present.catch(() => {});
      return known.info;
    },
  };
}

/** The user may name a program as he would in a terminal. */
function isAvailable({ command, env }: AgentDescriptor): boolean {
  const folders = command.includes("/") ? [""] : (env.PATH ?? process.env.PATH ?? "").split(delimiter);
  return folders.some((folder) => {
    try {
      accessSync(join(folder, command), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}
