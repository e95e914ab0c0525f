/*
 * Derives two lists from a conversation's tool calls: what was looked at, and which skills were
 * used. Both walk the messages in order and keep the first place of each entry in a map. Each call
 * is read once for each message object, through `referencesOf` and `skillIn`. A call about a skill
 * yields no reference, so that reading a skill's files doesn't also show up among the ordinary
 * reads.
 */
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
import { oncePerCall } from "./once-per-call.ts";

export interface Reference {
  id: string;
  kind: "fetch" | "search" | "read";
  title: string;
  url?: string;
}

/**
 * Where each kind finds its title; its keys also decide which kinds of call count as references at
 * all.
 */
const SOURCES: Record<Reference["kind"], (view: ToolCallView) => string | undefined> = {
  fetch: ({ rawInput }) => pickString(rawInput, ADDRESS_KEYS),
  search: ({ rawInput }) => pickString(rawInput, SEARCH_KEYS),
  read: ({ rawInput, locations }) => pickPath(rawInput, locations),
};

/** What the agent has looked at, in the order in which it first did. */
export function deriveReferences(messages: readonly ConversationMessage[]): Reference[] {
  const references = new Map<string, Reference>();
  for (const message of messages) {
    for (const reference of message.type === "tool_call" ? referencesOf(message) : []) {
      // The first one wins, so a later look at the same thing changes neither its place nor its
      // title.
      if (!references.has(reference.id)) references.set(reference.id, reference);
    }
  }
  return [...references.values()];
}

const referencesOf = oncePerCall(({ raw }): Reference[] => {
  const view = toToolCallView(raw);
  // The cast proves nothing yet; the `hasOwn` check below makes it true before `SOURCES` is
  // indexed.
  const kind = view.kind as Reference["kind"];
  if (!Object.hasOwn(SOURCES, kind) || isAboutSkill(view)) return [];
  const results = kind === "search" ? parseWebSearchResults(view.content) : [];
  // Found pages replace the query: three results give three references. Their ids are built from
  // the link, so a page found by two searches is listed once.
  if (results.length > 0)
    return results.map(({ title, link }) => ({
      id: `search:${link ?? title}`,
      kind,
      title,
      ...(link && { url: link }),
    }));
  const title = SOURCES[kind](view) ?? view.title;
  return title ? [{ id: `${kind}:${title}`, kind, title }] : [];
});

export interface SkillUse {
  id: string;
  name: string;
  docs: { id: string; name: string; path: string }[];
}

/** The skills that the agent has used, each with the documents that it has read beside it. */
export function deriveSkills(messages: readonly ConversationMessage[]): SkillUse[] {
  const skills = new Map<string, SkillUse>();
  for (const message of messages) {
    // Other messages and calls without a skill give an empty object, hence no name.
    const { name, doc } = (message.type === "tool_call" && skillIn(message)) || {};
    if (!name) continue;
    const skill = skills.get(name) ?? { id: `skill:${name}`, name, docs: [] };
    skills.set(name, skill);
    if (doc && !skill.docs.some(({ id }) => id === doc.id)) skill.docs.push(doc);
  }
  return [...skills.values()];
}

const skillIn = oncePerCall(({ raw }): { name: string; doc?: SkillUse["docs"][number] } | undefined => {
  const { title, content, rawInput, locations } = toToolCallView(raw);
  const loaded = detectSkill(title, content, rawInput);
  // Loading a skill names it without a document; only a reference with skill, file and path adds
  // one.
  if (loaded) return { name: loaded.name };
  const { skill, file, path } = detectSkillReference(title, rawInput, locations) ?? {};
  return skill && file && path
    ? { name: skill, doc: { id: `skill-doc:${path}`, name: file, path } }
    : undefined;
});

function isAboutSkill({ title, content, rawInput, locations }: ToolCallView): boolean {
  return Boolean(detectSkill(title, content, rawInput) ?? detectSkillReference(title, rawInput, locations));
}
