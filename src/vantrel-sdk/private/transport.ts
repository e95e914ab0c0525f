import type { RequestInit, Response } from "undici";
import { isPrivateFoundationOperation, type PrivateV2Operation } from "#vantrel-sdk/operations/private.ts";
import { VANTREL_SDK_VERSION } from "#vantrel-sdk/operations/vocabulary.ts";
import type { CredentialProvider, StoredCredentials } from "../core/credentials.ts";
import { platformCode, requestIdOf } from "../core/envelope.ts";
import { VantrelApiError, VantrelError } from "../core/errors.ts";
import { answered, fetchWithSslVerification } from "../core/http.ts";
import { renewCredentials } from "../core/renewal.ts";
import { isRecord, type Wire, withoutTrailingSlashes } from "../core/values.ts";
import type { PrivateDiscoveryClient } from "./discovery.ts";
import { PrivateAuth } from "./sign-in.ts";

export const CLIENT_SOURCE_HEADERS = { "X-Vantrel-Client-Source": `vantrel-sdk/${VANTREL_SDK_VERSION}` };

/** Says whether an operation may be called at all; fails where it may not. */
export interface PrivateApiAccessPolicy {
  require(operation: PrivateV2Operation): Promise<void>;
}

export class DiscoveryPrivateApiAccessPolicy implements PrivateApiAccessPolicy {
  readonly #discovery: PrivateDiscoveryClient;

  constructor(discovery: PrivateDiscoveryClient) {
    this.#discovery = discovery;
  }

  async require(operation: PrivateV2Operation): Promise<void> {
    if (isPrivateFoundationOperation(operation)) return;
    const { service, action } = operation;
    const { capabilities } = await this.#discovery.load();
    if (capabilities.has(service, action)) return;
    // The backend may have learnt it since it was asked last.
    const fresh = await this.#discovery.load({ force: true });
    fresh.capabilities.require(service, action);
  }
}

export class AllowAllPrivateApiAccessPolicy implements PrivateApiAccessPolicy {
  async require(): Promise<void> {}
}

/** For backends whose discovery tells less than they can do. */
export function readUseFullPrivateApi(environment: NodeJS.ProcessEnv = process.env): boolean {
  const value = environment.VANTREL_USE_FULL_PRIVATE_API ?? "false";
  if (value !== "true" && value !== "false")
    throw new VantrelError("CONFIGURATION_ERROR", "VANTREL_USE_FULL_PRIVATE_API 只允许 true 或 false");
  return value === "true";
}

/** Says one thing to the private edition, for everybody, and believes only an answer to just that. */
export class PrivateV2Transport {
  readonly #credentials: CredentialProvider;
  readonly #policy: PrivateApiAccessPolicy;

  constructor(credentials: CredentialProvider, policy: PrivateApiAccessPolicy) {
    this.#credentials = credentials;
    this.#policy = policy;
  }

  async invoke<Result = Wire>(operation: PrivateV2Operation, body: Wire = {}): Promise<Result> {
    const { service, action } = operation;
    const response = await this.#answerTo(operation, `?Action=${encodeURIComponent(action)}`, {
      Accept: "application/json",
      "X-Vantrel-Api-Format": "pascal",
      body,
    });
    return answered(callTo(operation, response.url), () =>
      parseResponse(response, service, action),
    ) as Promise<Result>;
  }

  /** For files, which have no envelope: the caller reads the body. */
  async fetchEndpoint(operation: PrivateV2Operation, body: Wire): Promise<Response> {
    const response = await this.#answerTo(operation, "", { Accept: "application/octet-stream", body });
    if (response.ok) return response;
    const { service, action } = operation;
    const answer = await answered(callTo(operation, response.url), () => parseJson(response));
    throw failedAnswer(response, answer, service, action);
  }

  async #answerTo(
    operation: PrivateV2Operation,
    query: string,
    { body, ...headers }: Record<string, string | Wire> & { body: Wire },
  ): Promise<Response> {
    await this.#policy.require(operation);
    const send = (credentials: StoredCredentials) => {
      if (credentials.edition !== "private")
        throw new VantrelError("CONFIGURATION_ERROR", "Private Transport 只能使用 Private 登录凭证");
      const { backend_base_url: base, token_type: type, access_token: token } = credentials;
      const address = new URL(operation.path + query, `${withoutTrailingSlashes(base)}/`).href;
      const request: RequestInit = {
        method: "POST",
        headers: {
          ...(headers as Record<string, string>),
          ...CLIENT_SOURCE_HEADERS,
          Authorization: `${type} ${token}`,
          "Content-Type": "application/json",
        },
        body: JSON.stringify(body),
      };
      return answered(callTo(operation, address), () =>
        fetchWithSslVerification(credentials.verify_ssl)(address, request),
      );
    };
    const credentials = await this.#credentials.get();
    const response = await send(credentials);
    if (response.status !== 401) return response;
    await response.body?.cancel();
    return send(await renewCredentials(this.#credentials, credentials.access_token, PrivateAuth));
  }
}

function callTo({ service, action }: PrivateV2Operation, address: string) {
  return { address, service, action, message: () => "Private V2 请求未收到 HTTP 响应，调用结果未知" };
}

async function parseResponse(response: Response, service: string, action: string): Promise<unknown> {
  const body = await parseJson(response);
  if (!response.ok) throw failedAnswer(response, body, service, action);
  const metadata = metadataOf(body);
  const mismatch = () =>
    new VantrelError("INVALID_V2_RESPONSE", `Private V2 响应与 ${service}.${action} 不匹配`, {
      details: body,
    });
  if (!metadata || !isEnvelope(metadata) || metadata.Action !== action) throw mismatch();
  // Refusals may leave out the service.
  if (metadata.Error) throw failedAnswer(response, body, service, action);
  if (metadata.Service !== service) throw mismatch();
  return (body as Wire).Result;
}

async function parseJson(response: Response): Promise<unknown> {
  const text = await response.text();
  if (!text) return undefined;
  try {
    return JSON.parse(text);
  } catch (cause) {
    if (!response.ok) return text;
    throw new VantrelError("INVALID_V2_RESPONSE", "Private V2 响应不是有效 JSON", { details: text, cause });
  }
}

function isEnvelope({ Action, Service, Error: error }: Wire): boolean {
  const isText = (value: unknown) => typeof value === "string";
  return (
    isText(Action) &&
    (Service === undefined || isText(Service)) &&
    (error === undefined || (isRecord(error) && isText(error.Code) && isText(error.Message)))
  );
}

function metadataOf(body: unknown): Wire | undefined {
  return isRecord(body) && isRecord(body.ResponseMetadata) ? body.ResponseMetadata : undefined;
}

function failedAnswer(response: Response, body: unknown, service: string, action: string): VantrelApiError {
  const metadata = metadataOf(body);
  const error = isRecord(metadata?.Error) ? metadata.Error : undefined;
  const told = [error?.Message, isRecord(body) ? (body.message ?? body.Message) : body, response.statusText];
  const message = told.find((text) => typeof text === "string" && text);
  const requestId = metadata?.RequestId;
  return new VantrelApiError((message as string) ?? `Private V2 请求失败（HTTP ${response.status}）`, {
    statusCode: response.status,
    apiCode: platformCode(error?.Code),
    requestId: typeof requestId === "string" ? requestId : requestIdOf(response),
    responseMetadata: metadata,
    service,
    action,
    details: body,
  });
}
