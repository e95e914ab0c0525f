import { isRecord, type Wire } from "../core/values.ts";

const MASK = "***";

export function requireHttpUrl(value: string): void {
  if (!URL.canParse(value)) throw new Error("url 必须是有效的 http/https 绝对地址");
  if (!["http:", "https:"].includes(new URL(value).protocol)) throw new Error("url 仅支持 http/https 地址");
}

/** Header values are secrets: names are shown, values never. */
export function maskedHeaders(record: Wire): Wire {
  if (!isRecord(record.headers)) return record;
  const headers = Object.fromEntries(Object.keys(record.headers).map((name) => [name, MASK]));
  return { ...record, headers };
}

/** An agent that reads a record and writes it back would put the masks in the place of the secrets. */
export function refuseMasks(headers: unknown): void {
  const masked = Object.entries(isRecord(headers) ? headers : {}).find(([, value]) => value === MASK);
  if (masked) throw new Error(`请求头 ${masked[0]} 的值是掩码 ${MASK}，请填写真实值或省略 headers`);
}
