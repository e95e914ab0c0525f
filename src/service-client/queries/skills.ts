import { useQuery, useQueryClient } from "@tanstack/react-query";
import { useSkillsClient } from "../client-context.ts";
import { useSwitches, withNamedSwitched } from "./switches.ts";

const SKILLS_QUERY_KEY = ["orvek-skills"] as const;

/** What agents have been taught, with everything that changes it. A failed change rejects. */
export function useSkills() {
  const client = useSkillsClient();
  const queryClient = useQueryClient();
  const { data, isLoading } = useQuery({ queryKey: SKILLS_QUERY_KEY, queryFn: client.listSkills });

  /** Agents are slow to say which commands they have now, and nobody has to wait for that. */
  function askForCommands(): void {
    for (const family of ["agent-session-info", "session-info"])
      void queryClient.invalidateQueries({ queryKey: ["acp", family] });
  }
  /** Done when the screens know of it. */
  async function telling(change: Promise<unknown>): Promise<void> {
    await change;
    askForCommands();
    await queryClient.invalidateQueries({ queryKey: SKILLS_QUERY_KEY });
  }

  const setEnabled = useSwitches({
    queryKey: SKILLS_QUERY_KEY,
    withSwitched: withNamedSwitched,
    async change(name, enabled) {
      await (enabled ? client.enableSkill(name) : client.disableSkill(name));
      askForCommands();
    },
  });
  return {
    skills: data ?? [],
    isLoading,
    setEnabled,
    uploadSkill: (file: File) => telling(client.uploadSkill(file)),
    deleteSkill: (name: string) => telling(client.deleteSkill(name)),
  };
}
