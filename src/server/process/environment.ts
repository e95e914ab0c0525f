import { DEFAULT_SERVICE_PORT } from "#service-api/origins.ts";

/** What the service is told through its variables. */
export interface ServiceEnvironment {
  /** 0 takes any free one. */
  port: number;
  /** How long an agent may say nothing in the middle of a turn. */
  inactivityLimitMs: number;
  /** The database's native module; absent when run from source, where the package finds its own. */
  nativeBinding?: string;
  /** This version of the program is being tried, and may give way to the one before. */
  isFirstStart: boolean;
  buildCommit?: string;
  startupId?: string;
  /** Where the build says that more skills can be had. */
  skillMarketUrl?: string;
  /** Where pages come from while they are being worked on. */
  pageServerOrigin?: string;
  /** Where the chat platform is, for practice. */
  chatPlatform?: string;
}

const DEFAULT_INACTIVITY_LIMIT_MS = 600_000;

export function readEnvironment(env: NodeJS.ProcessEnv): ServiceEnvironment {
  const pageServer = env.ORVEK_DEV_SERVER_URL && URL.parse(env.ORVEK_DEV_SERVER_URL);
  return {
    port: wholeNumber(env.PORT) ?? DEFAULT_SERVICE_PORT,
    inactivityLimitMs: wholeNumber(env.ACP_TURN_INACTIVITY_MS) || DEFAULT_INACTIVITY_LIMIT_MS,
    isFirstStart: env.ORVEK_FIRST_START === "1",
    ...(env.ORVEK_NATIVE_BINDING && { nativeBinding: env.ORVEK_NATIVE_BINDING }),
    ...(env.ORVEK_BUILD_COMMIT && { buildCommit: env.ORVEK_BUILD_COMMIT }),
    ...(env.ORVEK_STARTUP_ID && { startupId: env.ORVEK_STARTUP_ID }),
    ...(env.ORVEK_CHAT_PLATFORM && { chatPlatform: env.ORVEK_CHAT_PLATFORM }),
    ...(env.ORVEK_SKILL_MARKET_URL && { skillMarketUrl: env.ORVEK_SKILL_MARKET_URL }),
    ...(pageServer && { pageServerOrigin: pageServer.origin }),
  };
}

function wholeNumber(text: string | undefined): number | undefined {
  return text && /^\d+$/.test(text) ? Number(text) : undefined;
}
