import { type AgentConnection, SignInNeeded } from "./agent-connection.ts";
import { AgentFailure } from "./port.ts";

/** Enough for a user who has to type his password into a browser. */
const SIGN_IN_LIMIT_MS = 120_000;
const REMINDER_EVERY_MS = 3000;

export interface SignInHelp {
  /** Whether somebody waits for the session. */
  mayAskUser(): boolean;
  /** The agent begins to wait for its user, or is done with that. */
  onSignIn(isWaiting: boolean): void;
}

/**
 * Opens a session, and signs in when the agent asks for it and can do it without a terminal: with a key that lies in the
 * agent's variables, or by itself. The latter may open a browser, so it is only for when the user waits for the session.
 */
export async function openSignedIn<T>(
  connection: AgentConnection,
  { mayAskUser, onSignIn }: SignInHelp,
  open: () => Promise<T>,
): Promise<T> {
  try {
    return await open();
  } catch (error) {
    if (!(error instanceof SignInNeeded)) throw error;
  }
  for (const method of connection.signInMethods) {
    const works =
      method.type === "env_var" ? hasVariables(method.vars, connection.env) : !method.type && mayAskUser();
    if (!works) continue;
    const isForUser = !method.type;
    if (isForUser) onSignIn(true);
    // Whoever stops his prompt and sends another, or comes by another window, has not heard it yet.
    const reminder = setInterval(() => isForUser && onSignIn(true), REMINDER_EVERY_MS);
    try {
      await connection.request("authenticate", { methodId: method.id }, SIGN_IN_LIMIT_MS);
      return await open();
    } catch (error) {
      if (!(error instanceof AgentFailure)) throw error;
    } finally {
      clearInterval(reminder);
      if (isForUser) onSignIn(false);
    }
  }
  throw signInFailure(connection);
}

function hasVariables(vars: unknown, env: NodeJS.ProcessEnv): boolean {
  return Array.isArray(vars) && vars.length > 0 && vars.every(({ name }) => env[name]);
}

export function signInFailure({ agent, signInMethods }: AgentConnection): AgentFailure {
  const ways = signInMethods.map(
    ({ name, description }) => `- ${[name, description].filter(Boolean).join(": ")}`,
  );
  const { name } = agent;
  if (ways.length === 0)
    return new AgentFailure(
      `${name} has no model to work with. Add a provider that speaks the Anthropic protocol in the settings.`,
      { code: "agent_wants_provider", values: { agent: name } },
    );
  const words = ways.join("\n");
  return new AgentFailure(`${name} wants you to sign in first. These ways lead in:\n${words}`, {
    code: "agent_sign_in",
    values: { agent: name, words },
  });
}
