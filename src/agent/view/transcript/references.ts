import type { ConversationMessage } from "#service-api/messages.ts";
import {
  ADDRESS_KEYS,
  pickPath,
  pickString,
  SEARCH_KEYS,
  type ToolCallView,
} from "#transcript/tool-calls/readers.ts";
import { detectSkill, detectSkillReference } from "#transcript/tool-calls/skills.ts";
import { toToolCallView } from "#transcript/tool-calls/tool-call-view.ts";
import { parseWebSearchResults } from "#transcript/tool-calls/web-search.ts";

export interface Reference {
  id: string;
  kind: "fetch" | "search" | "read";
  title: string;
  url?: string;
}

const SOURCES: Record<Reference["kind"], (view: ToolCallView) => string | undefined> = {
  fetch: ({ rawInput }) => pickString(rawInput, ADDRESS_KEYS),
  search: ({ rawInput }) => pickString(rawInput, SEARCH_KEYS),
  read: ({ rawInput, locations }) => pickPath(rawInput, locations),
};

/** What the agent has looked at, in the order in which it first did. */
export function deriveReferences(messages: readonly ConversationMessage[]): Reference[] {
  const references = new Map<string, Reference>();
  const add = (reference: Reference) => {
    if (!references.has(reference.id)) references.set(reference.id, reference);
  };
  for (const view of toolCallsOf(messages)) {
    const kind = view.kind as Reference["kind"];
    if (!Object.hasOwn(SOURCES, kind) || isAboutSkill(view)) continue;
    const results = kind === "search" ? parseWebSearchResults(view.content) : [];
    for (const { title, link } of results) {
      add({ id: `search:${link ?? title}`, kind, title, ...(link && { url: link }) });
    }
    const title = results.length === 0 && (SOURCES[kind](view) ?? view.title);
    if (title) add({ id: `${kind}:${title}`, kind, title });
  }
  return [...references.values()];
}

export interface SkillUse {
  id: string;
  name: string;
  docs: { id: string; name: string; path: string }[];
}

/** The skills that the agent has used, each with the documents that it has read beside it. */
export function deriveSkills(messages: readonly ConversationMessage[]): SkillUse[] {
  const skills = new Map<string, SkillUse>();
  const mention = (name: string) => {
    const skill = skills.get(name) ?? { id: `skill:${name}`, name, docs: [] };
    skills.set(name, skill);
    return skill;
  };
  for (const { title, content, rawInput, locations } of toolCallsOf(messages)) {
    const loaded = detectSkill(title, content, rawInput);
    if (loaded) {
      mention(loaded.name);
      continue;
    }
    const { skill, file, path } = detectSkillReference(title, rawInput, locations) ?? {};
    if (!skill || !file || !path) continue;
    const { docs } = mention(skill);
    const id = `skill-doc:${path}`;
    if (!docs.some((doc) => doc.id === id)) docs.push({ id, name: file, path });
  }
  return [...skills.values()];
}

function isAboutSkill({ title, content, rawInput, locations }: ToolCallView): boolean {
  return Boolean(detectSkill(title, content, rawInput) ?? detectSkillReference(title, rawInput, locations));
}

function toolCallsOf(messages: readonly ConversationMessage[]): ToolCallView[] {
  return messages.flatMap((message) => (message.type === "tool_call" ? [toToolCallView(message.raw)] : []));
}
