import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ToolClientProvider } from "#vantrel-sdk/tool-client-provider.ts";
import { type PlatformOptions, type StandInPlatform, startPlatform } from "../stand-ins/platform.ts";

export interface Practice {
  platform: StandInPlatform;
  folder: string;
  /** A user signed in with a password, in a credential file of the edition's own. */
  signIn(edition: "cloud" | "private"): Promise<ToolClientProvider>;
  credentialsPath(edition: "cloud" | "private"): string;
  end(): Promise<void>;
}

/** A platform, and a home folder that is the user's only one: caches and contexts lie there, too. */
export async function practise(options?: PlatformOptions): Promise<Practice> {
  const platform = await startPlatform(options);
  const folder = mkdtempSync(join(tmpdir(), "vantrel-"));
  const home = process.env.HOME;
  process.env.HOME = folder;
  const credentialsPath = (edition: string) => join(folder, edition, "config.json");
  return {
    platform,
    folder,
    credentialsPath,
    async signIn(edition) {
      const provider = new ToolClientProvider({ credentialsPath: credentialsPath(edition) });
      const backendBaseUrl = platform[`${edition}Url`];
      await provider.login({ backendBaseUrl, username: "practice", password: "practice" });
      return provider;
    },
    async end() {
      process.env.HOME = home;
      await platform.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
