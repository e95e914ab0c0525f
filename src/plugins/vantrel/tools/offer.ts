import { setTimeout as pause } from "node:timers/promises";
import type { StoredCredentials } from "#vantrel-sdk/core/credentials.ts";
import { codeOf } from "#vantrel-sdk/core/errors.ts";
import { PrivateVantrelClient } from "#vantrel-sdk/private/client.ts";
import { loadPrivateDiscovery, type PrivateCapabilities } from "#vantrel-sdk/private/discovery.ts";
import { readUseFullPrivateApi } from "#vantrel-sdk/private/transport.ts";
import type { VantrelSignIn } from "../sign-in/sign-in.ts";
import { stringifyToolError } from "./answers.ts";
import {
  authToolDefinitions,
  cloudToolDefinitions,
  privateToolDefinitions,
  supportedPrivateTools,
} from "./catalogue.ts";
import type { ToolDefinition } from "./definition.ts";

/** Agents wait for their tools before they answer "Hello", in conversations that have nothing to do with the platform. */
const LONGEST_WAIT_MS = 2000;
const REST_AFTER_SILENCE_MS = 30_000;

export interface Offer {
  tools: readonly ToolDefinition[];
  /** More than the list where the backend was out of reach for that: a call tries. */
  callable: readonly ToolDefinition[];
}

/** Which tools agents have now: that depends on who is signed in where, and on what a private backend can do. */
export async function offeredTools(signIn: VantrelSignIn, { force = false } = {}): Promise<Offer> {
  const isUnrestricted = readUseFullPrivateApi();
  const { credentials, authorized } = await signIn.stored();
  if (!credentials || !authorized) return all(authToolDefinitions);
  if (credentials.edition === "cloud") return all(cloudToolDefinitions);
  if (isUnrestricted) return all(privateToolDefinitions);
  const capabilities = await capabilitiesOf(credentials, force);
  const tools = supportedPrivateTools(capabilities);
  return { tools, callable: capabilities ? tools : privateToolDefinitions };
}

const all = (tools: readonly ToolDefinition[]): Offer => ({ tools, callable: tools });

/** Until when each silent backend is left alone. */
const silentUntil = new Map<string, number>();

/** Undefined while the backend can't be asked. */
async function capabilitiesOf(
  credentials: StoredCredentials,
  force: boolean,
): Promise<PrivateCapabilities | undefined> {
  const { backend_base_url: address } = credentials;
  if (!force && Date.now() < (silentUntil.get(address) ?? 0)) return undefined;
  const provider = { get: async () => credentials, save: async () => {} };
  const asked = loadPrivateDiscovery(new PrivateVantrelClient(address, undefined, provider), { force });
  asked.then(
    () => silentUntil.delete(address),
    () => {},
  );
  try {
    const found = await Promise.race([asked, pause(LONGEST_WAIT_MS, undefined, { ref: false })]);
    if (found) return found.capabilities;
    reportPrivateStartupDegradation(new Error(`no answer within ${LONGEST_WAIT_MS} ms`));
  } catch (error) {
    if (codeOf(error) !== "DISCOVERY_UNAVAILABLE") throw error;
    reportPrivateStartupDegradation(error);
  }
  silentUntil.set(address, Date.now() + REST_AFTER_SILENCE_MS);
  return undefined;
}

function reportPrivateStartupDegradation(error: unknown): void {
  process.stderr.write(`Vantrel MCP Private Tool 同步降级：${stringifyToolError(error)}\n`);
}
