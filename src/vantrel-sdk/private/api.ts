import type { Response } from "undici";
import { PRIVATE_V2_OPERATIONS, type PrivateV2Operation } from "#vantrel-sdk/operations/private.ts";
import { PRIVATE_V2_PATHS } from "#vantrel-sdk/operations/vocabulary.ts";
import { VantrelError } from "../core/errors.ts";
import type { Wire } from "../core/values.ts";
import type { PrivateV2Transport } from "./transport.ts";

type Operations = typeof PRIVATE_V2_OPERATIONS;

/** Every operation of the private edition as a function of its body. */
export type PrivateApi = {
  readonly [Group in Exclude<keyof Operations, "log">]: {
    readonly [Member in keyof Operations[Group]]: (body?: Wire) => Promise<Wire>;
  };
} & { readonly log: { downloadHpcJobLog(body: Wire): Promise<Response> } };

export function privateApi(transport: PrivateV2Transport): PrivateApi {
  const { log, ...actions } = PRIVATE_V2_OPERATIONS;
  const groups = Object.entries(actions).map(([group, members]) => {
    const calls = Object.entries(members).map(([member, operation]) => [
      member,
      // An answer may hold no result; services read it as an empty one.
      async (body?: Wire) => (await transport.invoke<Wire | undefined>(operation, body)) ?? {},
    ]);
    return [group, Object.fromEntries(calls)];
  });
  return {
    ...Object.fromEntries(groups),
    log: { downloadHpcJobLog: (body: Wire) => transport.fetchEndpoint(log.downloadHpcJobLog, body) },
  };
}

/** Any action of a known service, also one that this client has no use for. */
export class TransportPrivateApi {
  readonly #transport: PrivateV2Transport;

  constructor(transport: PrivateV2Transport) {
    this.#transport = transport;
  }

  async invoke(service: string, action: string, body?: Wire): Promise<unknown> {
    return this.#transport.invoke(privateV2Operation(service, action), body);
  }
}

export function privateV2Operation(service: string, action: string): PrivateV2Operation {
  const [, path] = Object.entries(PRIVATE_V2_PATHS).find(([name]) => name === service) ?? [];
  if (path) return { service, path, action };
  throw new VantrelError("CONFIGURATION_ERROR", `Private V2 API 未配置 ${service} 的固定 service path`, {
    details: { action, service },
  });
}
