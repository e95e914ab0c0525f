import type { Token } from "markdown-it";

/** Cuts a document into its top-level blocks: an opening token takes everything up to its closing one. */
export function splitIntoBlocks(tokens: Token[]): Token[][] {
  const blocks: Token[][] = [];
  let block: Token[] = [];
  let depth = 0;
  for (const token of tokens) {
    block.push(token);
    depth += token.nesting;
    if (depth > 0) continue;
    blocks.push(block);
    block = [];
  }
  if (block.length > 0) blocks.push(block);
  return blocks;
}

/** Two blocks with the same fingerprint look the same. */
export function blockFingerprint(tokens: Token[]): string {
  let fingerprint = "";
  for (const token of tokens) {
    const fields = [
      token.type,
      token.tag,
      token.nesting,
      token.info,
      token.markup,
      token.content,
      token.attrs ? JSON.stringify(token.attrs) : "",
      token.meta ? JSON.stringify(token.meta) : "",
      token.hidden ? "1" : "0",
      token.map?.join(",") ?? "",
    ];
    fingerprint += `${fields.join("\u0001")}\u0002`;
    if (token.children) fingerprint += blockFingerprint(token.children);
  }
  return fingerprint;
}
