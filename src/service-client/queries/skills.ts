import { useQuery, useQueryClient } from "@tanstack/react-query";
import { useMemo } from "react";
import { useSkillsClient } from "../client-context.ts";

const SKILLS_QUERY_KEY = ["orvek-skills"] as const;

/** What agents have been taught, with everything that changes it. A failed change rejects. */
export function useSkills() {
  const client = useSkillsClient();
  const queryClient = useQueryClient();
  const { data, isLoading } = useQuery({ queryKey: SKILLS_QUERY_KEY, queryFn: client.listSkills });
  const changes = useMemo(() => {
    /** Done when the screens know of it. */
    function telling<Args extends unknown[]>(change: (...args: Args) => Promise<unknown>) {
      return async (...args: Args): Promise<void> => {
        await change(...args);
        // Agents are slow to say which commands they have now, and nobody has to wait for that.
        for (const family of ["agent-session-info", "session-info"])
          void queryClient.invalidateQueries({ queryKey: ["acp", family] });
        await queryClient.invalidateQueries({ queryKey: SKILLS_QUERY_KEY });
      };
    }
    return {
      uploadSkill: telling(client.uploadSkill),
      enableSkill: telling(client.enableSkill),
      disableSkill: telling(client.disableSkill),
      deleteSkill: telling(client.deleteSkill),
    };
  }, [client, queryClient]);
  return { skills: data ?? [], isLoading, ...changes };
}
