import type { ModelSettings } from "#service-api/models.ts";

/** Shorter ones are words such as "ollama" or "anything", with which local providers are content. */
const SHORTEST_KEY = 12;
const KEY_VARIABLE = /(^|_)(KEY|TOKEN|SECRET|PASSWORD)$/i;

/**
 * Providers repeat the key that they refuse, and agents pass that on, or die with it. What agents tell of a file is left
 * as it is: somebody may write it back.
 */
export function hidesKeys({ providers }: ModelSettings, env: NodeJS.ProcessEnv): (text: string) => string {
  const keys = [
    ...Object.values(providers).map(({ apiKey }) => apiKey),
    ...Object.entries(env).flatMap(([name, value = ""]) => (KEY_VARIABLE.test(name) ? [value] : [])),
  ].filter((key) => key.length >= SHORTEST_KEY);
  return (text) => keys.reduce((rest, key) => rest.replaceAll(key, "…"), text);
}
