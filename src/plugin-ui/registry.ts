/*
 * Turns the plug-ins' records into lists and lookup tables, one pair for each kind of
 * contribution. SLOTS says how a kind is taken out of a record and which keys it claims; fillSlot
 * applies that to all records, and the registry answers from the result. The shared registry
 * starts out empty and is replaced as a whole by fillPluginUiRegistry, which must run before
 * anything reads it for drawing.
 */
import type {
  ArtifactUriHandler,
  ClientProviderProps,
  ComposerShortcut,
  ComposerSlot,
  EnvRow,
  McpServerPresenter,
  McpToolPresenter,
  OutputSource,
  PluginAppEntry,
  PluginFileViewer,
  PluginUi,
  ReferenceRows,
  SetupUi,
  ToolSniffer,
} from "./plugin-ui.ts";

type Slots = NonNullable<PluginUi["uiSlots"]>;

/**
 * The type behind each kind. SLOTS is typed over these keys, so a kind added here doesn't compile
 * until it has a slot there.
 */
interface Contributions {
  icon: { Icon: NonNullable<PluginUi["Icon"]> };
  appEntry: PluginAppEntry;
  clientProvider: { Provider: React.ComponentType<ClientProviderProps> };
  envRow: EnvRow;
  referenceRows: ReferenceRows;
  composerSlot: ComposerSlot;
  composerShortcut: ComposerShortcut;
  conversationTail: NonNullable<Slots["conversationTail"]>;
  userMessage: NonNullable<Slots["userMessage"]>;
  turnObserver: NonNullable<Slots["turnObserver"]>;
  eventObserver: NonNullable<Slots["eventObserver"]>;
  outputSource: OutputSource;
  setupUi: SetupUi;
  mcpToolPresenter: McpToolPresenter;
  mcpServerPresenter: McpServerPresenter;
  fileViewer: PluginFileViewer;
  toolSniffer: ToolSniffer;
  artifactUri: ArtifactUriHandler;
}

export type PluginUiSlotKind = keyof Contributions;
/** What a record contributed, with the id of the record. */
export type PluginUiEntry<Kind extends PluginUiSlotKind> = Contributions[Kind] & { pluginId: string };

interface Slot<Kind extends PluginUiSlotKind> {
  /**
   * May hold undefined for parts the record lacks; fillSlot drops them.
   */
  takes(record: PluginUi): (Contributions[Kind] | undefined)[];
  /** What only one record may claim; an entry may claim several. */
  key?(entry: PluginUiEntry<Kind>): string | string[];
}

/**
 * Kinds without `key` can only be listed: byKey finds nothing for them.
 */
const SLOTS: { [Kind in PluginUiSlotKind]: Slot<Kind> } = {
  icon: { takes: ({ Icon }) => [Icon && { Icon }], key: ({ pluginId }) => pluginId },
  appEntry: { takes: ({ appUi }) => appUi?.entries ?? [], key: ({ pluginId, id }) => `${pluginId}/${id}` },
  clientProvider: {
    // At most one provider for each record; the one of the setup wins over the one of the app.
    takes: ({ setupUi, appUi }) => {
      const Provider = setupUi?.Provider ?? appUi?.Provider;
      return [Provider && { Provider }];
    },
  },
  envRow: { takes: ({ uiSlots }) => [uiSlots?.envRow] },
  referenceRows: { takes: ({ uiSlots }) => [uiSlots?.referenceRows] },
  composerSlot: { takes: ({ uiSlots }) => [uiSlots?.composerSlot] },
  composerShortcut: {
    // The single shortcut comes before those of the list. Two for the same skill are refused, even
    // within one record.
    takes: ({ uiSlots }) => [uiSlots?.composerShortcut, ...(uiSlots?.composerShortcuts ?? [])],
    key: ({ skill }) => skill,
  },
  conversationTail: { takes: ({ uiSlots }) => [uiSlots?.conversationTail] },
  userMessage: { takes: ({ uiSlots }) => [uiSlots?.userMessage], key: ({ pluginId }) => pluginId },
  turnObserver: { takes: ({ uiSlots }) => [uiSlots?.turnObserver] },
  eventObserver: { takes: ({ uiSlots }) => [uiSlots?.eventObserver] },
  outputSource: { takes: ({ outputs }) => [outputs] },
  setupUi: { takes: ({ setupUi }) => [setupUi], key: ({ pluginId }) => pluginId },
  mcpToolPresenter: {
    takes: ({ toolUi }) => toolUi?.presenters ?? [],
    // An empty server or tool makes the whole key empty, which fillSlot refuses, instead of a half
    // key such as "/tool".
    key: ({ server, tool }) => server && tool && `${server}/${tool}`,
  },
  mcpServerPresenter: { takes: ({ toolUi }) => [toolUi?.serverPresenter], key: ({ server }) => server },
  fileViewer: { takes: ({ fileUi }) => fileUi?.viewers ?? [], key: ({ kinds }) => kinds },
  toolSniffer: { takes: ({ toolUi }) => [toolUi?.sniffer] },
  artifactUri: { takes: ({ artifactUri }) => [artifactUri], key: ({ scheme }) => scheme },
};

export interface PluginUiRegistry {
  /** In the order of the records. */
  list<Kind extends PluginUiSlotKind>(kind: Kind): readonly PluginUiEntry<Kind>[];
  byKey<Kind extends PluginUiSlotKind>(kind: Kind, key: string): PluginUiEntry<Kind> | undefined;
}

/** The records' hooks run on every render, so the window fills this once, before it draws. */
export let pluginUiRegistry = buildPluginUiRegistry([]);

/**
 * Importers see the new registry, since an exported `let` is a live binding; whoever kept the old
 * object in a variable goes on reading that one. If the records are refused, the error comes
 * before the assignment and the former registry stays.
 */
export function fillPluginUiRegistry(records: readonly PluginUi[]): void {
  pluginUiRegistry = buildPluginUiRegistry(records);
}

/** Records that contradict each other are a mistake of whoever wrote them, and end the start. */
export function buildPluginUiRegistry(records: readonly PluginUi[]): PluginUiRegistry {
  const ids = new Set<string>();
  for (const { id } of records) {
    if (ids.has(id)) throw new Error(`duplicate plugin ui id: ${id}`);
    ids.add(id);
  }
  // fillSlot writes the record's id over the handler's own, so a wrong one would go unnoticed
  // without this check.
  for (const { id, artifactUri } of records)
    if (artifactUri && artifactUri.pluginId !== id)
      throw new Error(`plugin uri pluginId mismatch: ${id} declares ${artifactUri.pluginId}`);

  // All slots are filled at once, so a clash in any kind shows here and not at the first lookup.
  const slots = new Map(
    (Object.keys(SLOTS) as PluginUiSlotKind[]).map((kind) => [kind, fillSlot(kind, records)]),
  );
  return {
    // The Map loses the tie between a kind and its entries. The casts restore it, and hold because
    // each slot was filled under its own kind.
    list: <Kind extends PluginUiSlotKind>(kind: Kind) =>
      (slots.get(kind)?.entries ?? []) as PluginUiEntry<Kind>[],
    byKey: <Kind extends PluginUiSlotKind>(kind: Kind, key: string) =>
      slots.get(kind)?.byKey.get(key) as PluginUiEntry<Kind> | undefined,
  };
}

/**
 * Entries keep the order of the records and, within one, the order in which `takes` gives them.
 * Each is listed, keyed or not.
 */
function fillSlot<Kind extends PluginUiSlotKind>(kind: Kind, records: readonly PluginUi[]) {
  const { takes, key }: Slot<Kind> = SLOTS[kind];
  const entries: PluginUiEntry<Kind>[] = [];
  const byKey = new Map<string, PluginUiEntry<Kind>>();
  for (const record of records) {
    for (const contribution of takes(record)) {
      if (!contribution) continue;
      // A shallow copy, with the id last so that it wins over a field of that name in the
      // contribution.
      const entry = { ...contribution, pluginId: record.id };
      entries.push(entry);
      if (!key) continue;
      // One key or several become a flat list: kinds ["a", "b"] lead to the same entry under both
      // "a" and "b". An empty list claims no key, and the entry is then only listed.
      for (const each of [key(entry)].flat()) {
        if (!each) throw new Error(`empty ${kind} key from plugin ${record.id}`);
        const other = byKey.get(each);
        // Also thrown when one record claims a key twice; the message then names the same plug-in
        // on both sides.
        if (other) throw new Error(`duplicate ${kind} key "${each}": ${other.pluginId} vs ${record.id}`);
        byKey.set(each, entry);
      }
    }
  }
  return { entries, byKey };
}
