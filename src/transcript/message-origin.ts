const PLUGIN_ORIGIN = /^plugin:(.+)$/s;

/** The plug-in that wrote a user message; null for one that the user wrote. */
export function pluginEventChannel(origin: string | undefined): string | null {
  return PLUGIN_ORIGIN.exec(origin ?? "")?.[1] ?? null;
}
