import { useNavigate } from "@tanstack/react-router";
import { usableAgents, useAgents } from "#service-client/queries/agents.ts";

/** Begins a conversation whose prompt calls the skill. */
export function useRunSkill(): (name: string) => void {
  const navigate = useNavigate();
  const { data: agents = [] } = useAgents();
  const backend = usableAgents(agents).agent?.backend;
  return (name) => void navigate({ to: "/", state: { welcomePrompt: skillCommand(backend, name) } });
}

/** Agents have names of their own for the command that runs a skill. */
function skillCommand(backend: string | undefined, name: string): string {
  return backend === "pi" ? `/skill:${name}` : `/${name}`;
}
