/**
 * Works out which vendor a provider belongs to from its address and its name. The table is
 * searched from the top, first by host and only then by name, so the order of its rows is part of
 * the logic. A local address on the Ollama port is settled before the table is consulted, and
 * "default" is the answer when nothing fits.
 */
interface VendorRow {
  /**
   * Empty for a vendor that is known by its name or its local port alone.
   */
  domains: readonly string[];
  /** The host must hold this, too: a cloud has many services under one domain. */
  hostIncludes?: string;
  /**
   * Write Latin names in lower case: they are looked for in a lower-cased name.
   */
  names: readonly string[];
}

/** The first row that fits decides: of a vendor's own domain and another's service there, the service comes first. */
const modelVendorTable = {
  openrouter: { domains: ["openrouter.ai"], names: ["openrouter"] },
  opencode: { domains: ["opencode.ai"], names: ["opencode"] },
  cline: { domains: ["cline.bot"], names: ["cline"] },
  zhipu: { domains: ["bigmodel.cn", "z.ai"], names: ["zhipu", "glm", "智谱"] },
  kimi: { domains: ["kimi.com"], names: ["kimi"] },
  moonshot: { domains: ["moonshot.ai", "moonshot.cn"], names: ["moonshot", "月之暗面"] },
  minimax: { domains: ["minimax.io", "minimaxi.com"], names: ["minimax", "稀宇"] },
  volcengine: {
    domains: ["volces.com", "volcengine.com"],
    names: ["volcengine", "doubao", "火山引擎", "豆包"],
  },
  bailian: {
    domains: ["dashscope.aliyuncs.com", "maas.aliyuncs.com"],
    names: ["bailian", "dashscope", "百炼"],
  },
  "xiaomi-mimo": { domains: ["xiaomimimo.com"], names: ["xiaomi mimo", "xiaomi-mimo", "mimo", "小米"] },
  xai: { domains: ["x.ai"], names: ["xai", "x.ai", "grok"] },
  deepseek: { domains: ["deepseek.com"], names: ["deepseek", "深度求索"] },
  bedrock: { domains: ["amazonaws.com"], hostIncludes: "bedrock", names: ["bedrock"] },
  google: { domains: ["googleapis.com"], names: ["google", "gemini", "vertex"] },
  aws: { domains: ["amazonaws.com"], names: ["aws", "amazon"] },
  anthropic: { domains: ["anthropic.com"], names: ["anthropic", "claude"] },
  openai: { domains: ["openai.com", "openai.azure.com"], names: ["openai", "chatgpt"] },
  ollama: { domains: [], names: ["ollama"] },
} satisfies Record<string, VendorRow>;

export type ModelVendor = keyof typeof modelVendorTable;

/**
 * Object.entries keeps the order in which the rows are written, which both searches below rely on.
 */
const ROWS = Object.entries(modelVendorTable) as [ModelVendor, VendorRow][];
const OLLAMA_PORT = "11434";

export function detectModelVendor(name: string, baseUrl: string): ModelVendor | "default" {
  // An address that can't be parsed leaves hostname empty, which fits no domain, so the name
  // decides.
  const { hostname = "", port } = URL.parse(baseUrl) ?? {};
  if (["localhost", "127.0.0.1"].includes(hostname) && port === OLLAMA_PORT) return "ollama";
  // The dot before the domain keeps api.deepseek.com in and mydeepseek.com out. A host under
  // amazonaws.com that contains "bedrock" stops at the bedrock row; another one falls through to
  // aws.
  const byHost = ROWS.find(
    ([, { domains, hostIncludes = "" }]) =>
      domains.some((domain) => hostname === domain || hostname.endsWith(`.${domain}`)) &&
      hostname.includes(hostIncludes),
  );
  const called = name.trim().toLowerCase();
  // Part of the name is enough, and the earlier row wins: "OpenRouter Claude" gives openrouter,
  // not anthropic.
  const found = byHost ?? ROWS.find(([, { names }]) => names.some((each) => called.includes(each)));
  return found?.[0] ?? "default";
}
