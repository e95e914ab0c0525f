import {
  $createParagraphNode,
  $createTextNode,
  $getRoot,
  $getSelection,
  $isRangeSelection,
  type LexicalNode,
  type RangeSelection,
} from "lexical";
import { AtFileNode, SlashCommandNode } from "./chip-nodes.tsx";

/** What a reader says about a line of a file. */
export interface LineComment {
  path: string;
  name: string;
  line: number;
  comment: string;
}

const COMMAND_PROMPT = /^\/(\S+)(?:\s+([\s\S]*?))?\s*$/;

/** The text as other pages hand it in: a command that opens it becomes a chip. */
export function parsePromptText(text: string): LexicalNode[] {
  const [isCommand, name = "", rest = ""] = COMMAND_PROMPT.exec(text) ?? [];
  if (isCommand) return [new SlashCommandNode({ name }), $createTextNode(` ${rest}`)];
  return text ? [$createTextNode(text)] : [];
}

export function lineCommentNodes({ path, name, line, comment }: LineComment): LexicalNode[] {
  const place = `${path}#L${line}`;
  return [
    new AtFileNode({ id: path, name: `${name}#L${line}`, path: place }),
    $createTextNode(` ${comment}`),
  ];
}

/** What the agent is to read: each chip in its text form, each paragraph on a line of its own. */
export function $readPrompt(): string {
  return $getRoot()
    .getChildren()
    .map((block) => block.getTextContent())
    .join("\n");
}

/** At the caret, or at the end when it stands elsewhere. */
export function $insertAtCaret(nodes: LexicalNode[]): void {
  const selection = $getSelection();
  const place = $isRangeSelection(selection) ? selection : $getRoot().selectEnd();
  place.insertNodes(nodes);
}

/** Answers the caret behind it. */
export function $replacePrompt(nodes: LexicalNode[]): RangeSelection {
  const paragraph = $createParagraphNode().append(...nodes);
  $getRoot().clear().append(paragraph);
  return paragraph.selectEnd();
}

/** As a paragraph of its own, below what is written. */
export function $appendToPrompt(nodes: LexicalNode[]): void {
  const root = $getRoot();
  const paragraph = $createParagraphNode().append(...nodes);
  const only = root.getChildrenSize() === 1 ? root.getFirstChild() : null;
  if (only?.getTextContent() === "") only.replace(paragraph);
  else root.append(paragraph);
  paragraph.selectEnd();
}
