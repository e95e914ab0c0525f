import { ServiceFailure } from "#harness-contract/failures.ts";
import { sanitizeOptions } from "#service-api/model-options.ts";
import type { ModelOptions, ModelProtocol } from "#service-api/models.ts";

/** A provider that need not be saved yet. */
export interface ProviderAddress {
  baseUrl: string;
  apiKey: string;
}

const TIME_LIMIT_MS = 15_000;
const LONGEST_WORDS = 300;

/** Each protocol's ways to hand over a key; providers of the first kind disagree about it. */
const KEY_HEADERS: Record<ModelProtocol, ((key: string) => Record<string, string>)[]> = {
  anthropic: [
    (key) => ({ "x-api-key": key, "anthropic-version": "2023-06-01" }),
    (key) => ({ authorization: `Bearer ${key}`, "anthropic-version": "2023-06-01" }),
  ],
  openai: [(key) => ({ authorization: `Bearer ${key}` })],
};
const PROMPT_PATHS: Record<ModelProtocol, string> = {
  anthropic: "/messages",
  openai: "/chat/completions",
};
const PROTOCOLS: readonly ModelProtocol[] = ["anthropic", "openai"];

/** Statuses of an address that leads somewhere else, or nowhere. */
const NOT_HERE: readonly number[] = [401, 403, 404, 405];

export async function fetchModels(
  address: ProviderAddress,
  protocol: ModelProtocol,
): Promise<(ModelOptions & { id: string })[]> {
  const refusals: string[] = [];
  const signal = AbortSignal.timeout(TIME_LIMIT_MS);
  for (const base of versions(address.baseUrl)) {
    for (const headers of KEY_HEADERS[protocol]) {
      const { status, body } = await request(`${base}/models?limit=1000`, {
        headers: headers(address.apiKey),
        signal,
      });
      const models = status === 200 ? readModels(body) : undefined;
      if (models) return models;
      refusals.push(`${status}: ${providersWords(body)}`);
    }
  }
  // What is wrong with the key says more than that a path was guessed wrong.
  const telling = refusals.find((words) => !words.startsWith("404")) ?? refusals[0];
  throw new ServiceFailure(502, `The provider sent no list of models. It said ${telling}`, {
    code: "provider_no_list",
    values: { words: telling ?? "" },
  });
}

/** Sends each protocol's endpoint a prompt without words: whoever complains about that understands the protocol. */
export async function detectProtocols(address: ProviderAddress): Promise<ModelProtocol[]> {
  const signal = AbortSignal.timeout(TIME_LIMIT_MS);
  const found = await Promise.all(PROTOCOLS.map((protocol) => understands(address, protocol, signal)));
  return PROTOCOLS.filter((_, index) => found[index]);
}

async function understands(
  { baseUrl, apiKey }: ProviderAddress,
  protocol: ModelProtocol,
  signal: AbortSignal,
): Promise<boolean> {
  for (const base of versions(baseUrl)) {
    for (const headers of KEY_HEADERS[protocol]) {
      const { status, body } = await request(base + PROMPT_PATHS[protocol], {
        method: "POST",
        headers: { ...headers(apiKey), "content-type": "application/json" },
        body: JSON.stringify({ model: "", max_tokens: 1, messages: [] }),
        signal,
      });
      if (status < 500 && !NOT_HERE.includes(status) && typeof body === "object") return true;
    }
  }
  return false;
}

/** Some users copy the address with its version, some without. */
function versions(baseUrl: string): string[] {
  const base = baseUrl.trim().replace(/\/+$/, "");
  return base.endsWith("/v1") ? [base, base.slice(0, -"/v1".length)] : [`${base}/v1`, base];
}

async function request(url: string, init: RequestInit): Promise<{ status: number; body: unknown }> {
  if (!/^https?:$/.test(URL.parse(url)?.protocol ?? "")) {
    throw new ServiceFailure(400, "The address must begin with http:// or https://.", {
      code: "provider_address",
    });
  }
  try {
    const response = await fetch(url, init);
    const text = await response.text();
    try {
      return { status: response.status, body: JSON.parse(text) };
    } catch {
      return { status: response.status, body: text };
    }
  } catch (cause) {
    throw init.signal?.aborted
      ? new ServiceFailure(502, "The provider did not answer in time. Check the address.", {
          code: "provider_silent",
          cause,
        })
      : new ServiceFailure(502, "The provider could not be reached. Check the address.", {
          code: "provider_unreachable",
          cause,
        });
  }
}

function readModels(body: unknown): (ModelOptions & { id: string })[] | undefined {
  const record = body as { data?: unknown; models?: unknown } | undefined;
  const list = [body, record?.data, record?.models].find(Array.isArray);
  return list
    ?.map((entry: Record<string, unknown>) => ({
      id: String(entry.id ?? entry.name ?? ""),
      ...readOptions(entry),
    }))
    .filter(({ id }) => id !== "");
}

/** Providers call the same things by different names. */
function readOptions(model: Record<string, unknown>): ModelOptions {
  const architecture = model.architecture as Record<string, unknown> | undefined;
  return sanitizeOptions({
    contextWindow: model.context_length ?? model.context_window ?? model.max_input_tokens,
    maxOutputTokens: model.max_output_tokens ?? model.max_completion_tokens ?? model.max_tokens,
    inputModalities: architecture?.input_modalities ?? model.input_modalities,
  });
}

function providersWords(body: unknown): string {
  const record = body as { error?: { message?: unknown } | string; message?: unknown } | null;
  const error = record?.error;
  const words = (typeof error === "object" ? error.message : error) ?? record?.message ?? body;
  const text = typeof words === "string" ? words : JSON.stringify(words);
  return text.replace(/\s+/g, " ").slice(0, LONGEST_WORDS);
}
