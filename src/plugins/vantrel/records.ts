/** What the platform's pages and the service say to each other. */
import type { SkippedSkill } from "#service-api/plugins.ts";

export type VantrelEdition = "cloud" | "private";

export interface InstallStatus {
  /** Of the platform's tools. */
  sdkVersion: string;
  /** Of the stored sign-in, else the one that users are offered; may be empty. */
  backendBaseUrl: string;
  /** Null while no sign-in is stored. */
  edition: VantrelEdition | null;
  authorized: boolean;
  username: string | null;
  bundleInstalled: boolean;
}

/** How far a sign-in is; "superseded" when another one has taken its place. */
export interface DeviceLoginProgress {
  status: string;
  message?: string;
}

export interface DeviceLoginView extends DeviceLoginProgress {
  flowId: string;
  /** The platform's page on which the user lets the program in. */
  verificationUri?: string;
  userCode?: string;
  /** Seconds between two questions about the progress. */
  interval?: number;
  edition?: VantrelEdition;
}

export interface BundleInstalled {
  ok: true;
  skipped: SkippedSkill[];
}
