/*
 * Reads and writes the tool servers as one record by id in the kept settings. Each read parses the
 * stored value anew and mends or drops what doesn't fit the schemas, so callers get well-formed
 * servers.
 */
import { z } from "zod";
import type { McpServer } from "#service-api/mcp.ts";
import type { KeptSettings } from "../kept-settings/kept-settings.ts";

export type ToolServerStore = ReturnType<typeof createToolServerStore>;

const KEY = "mcpServers";

const texts = z.array(z.string()).catch([]);
const named = z.record(z.string(), z.string()).catch({});
/**
 * A bad value with a fallback costs only itself: a lastCheck of unknown status is dropped and the
 * server stays. A bad name has no fallback and drops the whole server.
 */
const common = {
  name: z.string(),
  enabled: z.boolean().catch(true),
  sortIndex: z.number().catch(0),
  lastCheck: z
    .object({
      checkedAt: z.number(),
      tookMs: z.number().optional(),
      status: z.enum(["connected", "failed"]),
      tools: z.array(z.looseObject({ name: z.string() })),
      error: z.string().optional(),
    })
    .loose()
    .optional()
    .catch(undefined),
};
const server = z.discriminatedUnion("transport", [
  z.object({ ...common, transport: z.literal("stdio"), command: z.string(), args: texts, env: named }),
  z.object({ ...common, transport: z.enum(["http", "sse"]), url: z.string(), headers: named }),
]);

/** Kept in the settings file, where the user can change them by hand; what is wrong there is passed over. */
export function createToolServerStore(kept: KeptSettings) {
  return {
    /** By id. */
    read(): Record<string, McpServer> {
      // Anything but a record reads as no servers.
      const stored = z.record(z.string(), z.unknown()).catch({}).parse(kept.read(KEY));
      const servers = Object.entries(stored).flatMap(([id, value]) => {
        const { data } = server.safeParse(value);
        return data ? [[id, { ...data, id } as McpServer] as const] : [];
      });
      return Object.fromEntries(servers);
    },
    // Takes the complete record; a server that is left out is thereby removed.
    write: (servers: Record<string, McpServer>) => kept.write(KEY, servers),
  };
}
