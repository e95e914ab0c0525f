/*
 * Gives a screen the tool servers, the actions on them and the outcome of checks. The list lives
 * in the query cache and is shared, whereas check results and running checks are state of the
 * component that calls the hook. Each action calls the service first and then invalidates the
 * list.
 */
import { useQuery, useQueryClient } from "@tanstack/react-query";
import { useMemo, useState } from "react";
import type { McpCheck, McpServers } from "#service-api/mcp.ts";
import { useMcpClient } from "../client-context.ts";

const MCP_QUERY_KEY = ["orvek-mcp"] as const;
/**
 * One constant object, so state keeps its identity between renders until data arrives.
 */
const NO_SERVERS: McpServers = { builtin: [], servers: {} };

/** The tool servers, with everything that changes or checks them. A failed change rejects. */
export function useMcpServers() {
  const client = useMcpClient();
  const queryClient = useQueryClient();
  const query = useQuery({ queryKey: MCP_QUERY_KEY, queryFn: client.getMcp });
  /** What this visit has found out, by the servers' ids. */
  const [checkResults, setCheckResults] = useState<Record<string, McpCheck>>({});
  const [checkingIds, setCheckingIds] = useState<Record<string, boolean>>({});
  const changes = useMemo(() => {
    /** Done when the screens know of it. */
    function telling<Args extends unknown[], Answer>(change: (...args: Args) => Promise<Answer>) {
      return async (...args: Args): Promise<Answer> => {
        const answer = await change(...args);
        await queryClient.invalidateQueries({ queryKey: MCP_QUERY_KEY });
        return answer;
      };
    }
    return {
      createServer: telling(client.createServer),
      updateServer: telling(client.updateServer),
      deleteServer: telling(client.deleteServer),
      async checkServer(id: string): Promise<void> {
        setCheckingIds((ids) => ({ ...ids, [id]: true }));
        try {
          const result = await client.checkServer(id);
          // Updates from the previous map, since checks of several servers may overlap and would
          // otherwise overwrite each other's results.
          setCheckResults((results) => ({ ...results, [id]: result }));
          await queryClient.invalidateQueries({ queryKey: MCP_QUERY_KEY });
        } finally {
          // Also runs when the check rejects; the error still reaches the caller, and an earlier
          // result for this id stays.
          setCheckingIds((ids) => ({ ...ids, [id]: false }));
        }
      },
    };
  }, [client, queryClient]);
  return { state: query.data ?? NO_SERVERS, query, ...changes, checkResults, checkingIds };
}
