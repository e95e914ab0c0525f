import { useQuery, useQueryClient } from "@tanstack/react-query";
import { useSkillsClient } from "../client-context.ts";
import { useSwitches, withNamedSwitched } from "./switches.ts";

const SKILLS_QUERY_KEY = ["orvek-skills"] as const;

/** What agents have been taught, with everything that changes it. A failed change rejects. */
export function useSkills() {
  const client = useSkillsClient();
  const askForCommands = useAskForCommands();
  const tell = useTellOfSkills();
  const query = useQuery({ queryKey: SKILLS_QUERY_KEY, queryFn: client.listSkills });
  const setEnabled = useSwitches({
    queryKey: SKILLS_QUERY_KEY,
    withSwitched: withNamedSwitched,
    async change(name, enabled) {
      await (enabled ? client.enableSkill(name) : client.disableSkill(name));
      askForCommands();
    },
  });
  return {
    skills: query.data ?? [],
    query,
    setEnabled,
    uploadSkill: (file: File) => client.uploadSkill(file).then(tell),
    deleteSkill: (name: string) => client.deleteSkill(name).then(tell),
  };
}

/** Whoever has added or removed a skill calls it; done when the screens know. */
export function useTellOfSkills() {
  const queryClient = useQueryClient();
  const askForCommands = useAskForCommands();
  return async (): Promise<void> => {
    askForCommands();
    await queryClient.invalidateQueries({ queryKey: SKILLS_QUERY_KEY });
  };
}

/** Agents are slow to say which commands they have now, and nobody has to wait for that. */
function useAskForCommands() {
  const queryClient = useQueryClient();
  return (): void => {
    for (const family of ["agent-session-info", "session-info"])
      void queryClient.invalidateQueries({ queryKey: ["acp", family] });
  };
}
