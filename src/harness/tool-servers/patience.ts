import type { HttpMcpServerEntry, McpInjectContext } from "#harness-contract/plugins.ts";

const PATIENCE_HEADER = "x-orvek-patience-ms";
/** Gives a call up after two minutes, whatever it is told. What is answered later reaches nobody. */
const IMPATIENT_AGENT = "codex";
const SHORT_WAIT_MS = 110_000;

/** For servers whose tools wait: tells them how long the conversation's agent does. */
export function patienceHeaders({ extra }: Pick<McpInjectContext, "extra">): HttpMcpServerEntry["headers"] {
  return extra.backend === IMPATIENT_AGENT ? [{ name: PATIENCE_HEADER, value: String(SHORT_WAIT_MS) }] : [];
}

/** The longest that a call may wait, where its agent is impatient. */
export function patienceOf(header: (name: string) => string | null | undefined): number | undefined {
  return Number(header(PATIENCE_HEADER)) || undefined;
}
