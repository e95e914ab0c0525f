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

const FIELDS = ["type", "tag", "nesting", "info", "markup", "content", "hidden"] as const;

/** Whether two blocks look the same. Each piece of a growing text asks this of all of them. */
export function isSameBlock(one: Token[], other: Token[]): boolean {
  return (
    one.length === other.length &&
    one.every((token, index) => {
      const twin = other[index] as Token;
      return (
        FIELDS.every((field) => token[field] === twin[field]) &&
        isSameRecord(token.attrs, twin.attrs) &&
        isSameRecord(token.meta, twin.meta) &&
        isSameRecord(token.map, twin.map) &&
        isSameBlock(token.children ?? [], twin.children ?? [])
      );
    })
  );
}

function isSameRecord(one: unknown, other: unknown): boolean {
  return one === other || JSON.stringify(one) === JSON.stringify(other);
}
