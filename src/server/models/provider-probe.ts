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
/** The longest list of models is some hundred kilobytes. */
const LONGEST_ANSWER = 8_000_000;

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

interface Answer {
  status: number;
  /** JSON where it is that, else text. */
  body: unknown;
  /** Where it sends us instead. The key goes to no other address than the one that the user has given. */
  location: string | null;
}

export async function fetchModels(
  address: ProviderAddress,
  protocol: ModelProtocol,
): Promise<(ModelOptions & { id: string })[]> {
  const answers: Answer[] = [];
  const signal = AbortSignal.timeout(TIME_LIMIT_MS);
  for (const base of versions(address.baseUrl)) {
    for (const headers of KEY_HEADERS[protocol]) {
      const answer = await request(`${base}/models?limit=1000`, { headers: headers(address.apiKey), signal });
      const models = answer.status === 200 ? readModels(answer.body) : undefined;
      if (models) return models;
      answers.push(answer);
    }
  }
  throw refusal(answers, address);
}

/** Sends each protocol's endpoint a prompt without words: whoever complains about that understands the protocol. */
export async function detectProtocols(address: ProviderAddress): Promise<ModelProtocol[]> {
  const signal = AbortSignal.timeout(TIME_LIMIT_MS);
  const answers: Answer[] = [];
  const found = await Promise.all(
    PROTOCOLS.map((protocol) => understands(address, protocol, signal, answers)),
  );
  const understood = PROTOCOLS.filter((_, index) => found[index]);
  if (understood.length > 0) return understood;
  if (answers.some((answer) => isKeyRefused(answer) || isWebPage(answer) || answer.location)) {
    throw refusal(answers, address);
  }
  if (answers.every(({ status }) => status === 404)) {
    throw new ServiceFailure(502, "There is no model provider at this address. Check the address.", {
      code: "provider_not_there",
    });
  }
  return [];
}

async function understands(
  { baseUrl, apiKey }: ProviderAddress,
  protocol: ModelProtocol,
  signal: AbortSignal,
  answers: Answer[],
): Promise<boolean> {
  for (const base of versions(baseUrl)) {
    for (const headers of KEY_HEADERS[protocol]) {
      const answer = await request(base + PROMPT_PATHS[protocol], {
        method: "POST",
        headers: { ...headers(apiKey), "content-type": "application/json" },
        body: JSON.stringify({ model: "", max_tokens: 1, messages: [] }),
        signal,
      });
      const { status, body } = answer;
      if (status < 500 && !NOT_HERE.includes(status) && isModelAnswer(body)) return true;
      answers.push(answer);
    }
  }
  return false;
}

/** Any web service may answer with some JSON. */
function isModelAnswer(body: unknown): boolean {
  return ["error", "detail", "message", "content", "choices"].some(
    (name) => Object(body)[name] !== undefined,
  );
}

function isKeyRefused({ status, body }: Answer): boolean {
  return status === 401 || (status === 403 && typeof body === "object");
}

function isWebPage({ body }: Answer): boolean {
  return typeof body === "string" && /^\s*</.test(body);
}

/** Of several answers the one that tells most: a wrong key says more than a path that was guessed wrong. */
function refusal(answers: Answer[], { apiKey }: ProviderAddress): ServiceFailure {
  const refused = answers.find(isKeyRefused);
  if (refused) {
    const words = providersWords(refused.body, apiKey);
    return new ServiceFailure(
      502,
      `The provider doesn't accept the key. It said ${refused.status}: ${words}`,
      {
        code: "provider_key",
        values: { words },
      },
    );
  }
  const location = answers.find((answer) => answer.location)?.location;
  if (location) {
    const address = location.replaceAll(apiKey, "…");
    return new ServiceFailure(502, `The provider sends us to ${address}. Check the address.`, {
      code: "provider_moved",
      values: { address },
    });
  }
  const [telling = answers[0]] = answers.filter(({ status }) => status !== 404);
  if (telling && isWebPage(telling)) {
    return new ServiceFailure(
      502,
      "There is a web page at this address, no model provider. Check the address.",
      {
        code: "provider_web_page",
      },
    );
  }
  const words = `${telling?.status}: ${providersWords(telling?.body, apiKey)}`;
  return new ServiceFailure(502, `The provider sent no list of models. It said ${words}`, {
    code: "provider_no_list",
    values: { words },
  });
}

/** Some users copy the address with its version, some without. */
function versions(baseUrl: string): string[] {
  const base = baseUrl.trim().replace(/\/+$/, "");
  return base.endsWith("/v1") ? [base, base.slice(0, -"/v1".length)] : [`${base}/v1`, base];
}

async function request(url: string, init: RequestInit): Promise<Answer> {
  if (!/^https?:$/.test(URL.parse(url)?.protocol ?? "")) {
    throw new ServiceFailure(400, "The address must begin with http:// or https://.", {
      code: "provider_address",
    });
  }
  try {
    const response = await fetch(url, { ...init, redirect: "manual" });
    const text = await readText(response);
    const answer = { status: response.status, location: response.headers.get("location") };
    try {
      return { ...answer, body: JSON.parse(text) };
    } catch {
      return { ...answer, body: text };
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

/** Some answers never end. */
async function readText(response: Response): Promise<string> {
  const decoder = new TextDecoder();
  let text = "";
  for await (const part of response.body ?? []) {
    text += decoder.decode(part, { stream: true });
    if (text.length > LONGEST_ANSWER) throw new Error("The answer is too long.");
  }
  return text;
}

function readModels(body: unknown): (ModelOptions & { id: string })[] | undefined {
  const record = body as { data?: unknown; models?: unknown } | undefined;
  const list = [body, record?.data, record?.models].find(Array.isArray);
  return list
    ?.filter((entry) => typeof entry === "object" && entry !== null)
    .map((entry: Record<string, unknown>) => ({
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

/** Some repeat the key that they refuse. */
function providersWords(body: unknown, key: string): string {
  const record = body as { error?: { message?: unknown } | string; message?: unknown } | null;
  const error = record?.error;
  const words = (typeof error === "object" ? error.message : error) ?? record?.message ?? body;
  const text = typeof words === "string" ? words : (JSON.stringify(words) ?? "");
  return text.replaceAll(key, "…").replace(/\s+/g, " ").slice(0, LONGEST_WORDS);
}
