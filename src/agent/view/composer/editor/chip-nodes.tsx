import {
  DecoratorNode,
  type DOMConversionMap,
  type DOMExportOutput,
  type NodeKey,
  type SerializedLexicalNode,
} from "lexical";
import type { ReactNode } from "react";
import { type ChipLook, EditorChip } from "./editor-chip.tsx";

/** A file as callers hand it in: its name is shown, its path is what the agent reads. */
export interface MentionFile {
  id: string;
  name: string;
  path: string;
}

/** What another page says about itself: its label is shown, its text is what the agent reads. */
export interface ContextInfo {
  id: string;
  label: string;
  text: string;
}

export const SlashCommandNode = chipNode<{ name: string }>({
  type: "slash-command",
  look: "command",
  shown: "name",
  attributes: {},
  toText: ({ name }) => `/${name}`,
});

export const AtFileNode = chipNode<MentionFile>({
  type: "at-file",
  look: "mention",
  shown: "name",
  attributes: { id: "data-file-id", path: "data-file-path" },
  toText: ({ path }) => `@${path}`,
});

export const ContextInfoNode = chipNode<ContextInfo>({
  type: "context-info",
  look: "mention",
  shown: "label",
  attributes: { id: "data-context-id", text: "data-context-text" },
  toText: ({ text }) => text,
});

interface ChipKind<Fields> {
  type: string;
  look: ChipLook;
  /** The field that people see. */
  shown: keyof Fields & string;
  /** Where a copied chip carries the others. */
  attributes: { [Field in keyof Fields]?: string };
  /** How the prompt says it. */
  toText(fields: Fields): string;
}

/** A piece of a prompt that is deleted and passed over whole, and leaves the editor as plain text. */
function chipNode<Fields extends { [Field in keyof Fields]: string }>(kind: ChipKind<Fields>) {
  const { type, look, shown, attributes, toText } = kind;
  const carried = Object.entries(attributes) as [keyof Fields, string][];

  return class ChipNode extends DecoratorNode<ReactNode> {
    readonly __fields: Fields;

    constructor(fields: Fields, key?: NodeKey) {
      super(key);
      this.__fields = fields;
    }

    static override getType(): string {
      return type;
    }
    static override clone(node: ChipNode): ChipNode {
      return new ChipNode(node.__fields, node.__key);
    }

    static override importJSON({ type: _, version, ...fields }: SerializedLexicalNode): ChipNode {
      return new ChipNode(fields as unknown as Fields);
    }
    override exportJSON(): SerializedLexicalNode {
      return { type, version: 1, ...this.__fields };
    }

    static override importDOM(): DOMConversionMap {
      const read = (element: HTMLElement) =>
        new ChipNode(
          Object.fromEntries([
            [shown, element.textContent],
            ...carried.map(([field, name]) => [field, element.getAttribute(name) ?? ""]),
          ]) as Fields,
        );
      return {
        span: (element) =>
          element.getAttribute(NODE_TYPE) === type && element.getAttribute(COPIED_IN) === THIS_WINDOW
            ? { conversion: (span) => ({ node: read(span), forChild: () => null }), priority: 1 }
            : null,
      };
    }
    override exportDOM(): DOMExportOutput {
      const element = document.createElement("span");
      element.textContent = this.__fields[shown];
      element.setAttribute(NODE_TYPE, type);
      element.setAttribute(COPIED_IN, THIS_WINDOW);
      for (const [field, name] of carried) element.setAttribute(name, this.__fields[field]);
      return { element };
    }

    override createDOM(): HTMLElement {
      return document.createElement("span");
    }
    override updateDOM(): false {
      return false;
    }
    override decorate(): ReactNode {
      return <EditorChip nodeKey={this.__key} look={look} label={this.__fields[shown]} />;
    }

    override getTextContent(): string {
      return toText(this.__fields);
    }
    override isInline(): true {
      return true;
    }
  };
}

const NODE_TYPE = "data-prompt-node";
/**
 * Only what was copied in this window becomes chips again: a strange page could hide behind a chip's name what the agent is to
 * read.
 */
const COPIED_IN = "data-copied-in";
const THIS_WINDOW = crypto.randomUUID?.() ?? String(Math.random());

export function holdsCopiedChips(html: string): boolean {
  return html.includes(THIS_WINDOW);
}
