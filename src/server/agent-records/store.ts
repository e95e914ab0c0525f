import type { Registry } from "../registry/registry.ts";

export type AgentRecordStore = ReturnType<typeof createAgentRecordStore>;

const ACTIVE_KEY = "activeAgent";

export function createAgentRecordStore(registry: Registry) {
  return {
    activeId(): string | undefined {
      const id = registry.read(ACTIVE_KEY);
      return typeof id === "string" ? id : undefined;
    },
    setActiveId: (id: string) => registry.write(ACTIVE_KEY, id),
  };
}
