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
const LONGEST_WAIT_MS = 1500;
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

/** Undefined where nobody knows what the backend can do, and it can't be asked. */
async function capabilitiesOf(
  credentials: StoredCredentials,
  force: boolean,
): Promise<PrivateCapabilities | undefined> {
  const { backend_base_url: address } = credentials;
  const mayAsk = force || Date.now() >= (silentUntil.get(address) ?? 0);
  let silence: Error | undefined;
  if (mayAsk) {
    const tooLate = new Error(`No answer within ${LONGEST_WAIT_MS} ms`);
    const found = await Promise.race([
      loadDiscovery(address, async () => credentials, force),
      pause(LONGEST_WAIT_MS, tooLate, { ref: false }),
    ]);
    if (!(found instanceof Error) && !found.stale) {
      silentUntil.delete(address);
      return found.capabilities;
    }
    silentUntil.set(address, Date.now() + REST_AFTER_SILENCE_MS);
    if (found instanceof Error) silence = found;
  }
  const known = await loadDiscovery(address, noCredentials, false);
  if (!(known instanceof Error)) return known.capabilities;
  if (silence) reportPrivateStartupDegradation(silence);
  return undefined;
}

/** Fails to ask, so that only what was heard before is left: from the last time, or from a call that got through. */
async function noCredentials(): Promise<never> {
  throw new Error("The backend did not answer just now");
}

/** Answers the failure where nothing is known. */
async function loadDiscovery(address: string, get: () => Promise<StoredCredentials>, force: boolean) {
  const client = new PrivateVantrelClient(address, undefined, { get, save: async () => {} });
  try {
    return await loadPrivateDiscovery(client, { force });
  } catch (error) {
    if (error instanceof Error && codeOf(error) === "DISCOVERY_UNAVAILABLE") return error;
    throw error;
  }
}

function reportPrivateStartupDegradation(error: unknown): void {
  process.stderr.write(`Vantrel MCP Private Tool 同步降级：${stringifyToolError(error)}\n`);
}
