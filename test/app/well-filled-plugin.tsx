/** What the pages are built with instead of the real plug-ins: one that adds something wherever a plug-in can. */
import { createContext, use } from "react";
import { usePresentation } from "#agent/view/tool-calls/presentation.tsx";
import type { PluginAppProps, PluginUi } from "#plugin-ui/plugin-ui.ts";

const Icon = ({ className }: { className?: string }) => <svg viewBox="0 0 8 8" className={className} />;
/** Each part says its name, so that a test finds it. */
const says = (text: string) => () => <span>{text}</span>;

/**
 * The default is what a part reads when it is drawn outside the plug-in's Provider, so the page's
 * text shows whether the Provider was there.
 */
const Surroundings = createContext("nobody");
let events: string[] = [];
// A function instead of the array itself, because a reconnect replaces the array and a reference
// kept from before would go stale.
Object.assign(globalThis, { eventsOfPlugin: () => events });

/**
 * Uses every prop it takes, so a page that fails to hand one over can be told by what is absent.
 */
function AppPage({ topbar, subPath, newConversationInput, onAddToConversation }: PluginAppProps) {
  return (
    <section>
      {topbar}
      <p>
        Page {subPath} with {use(Surroundings)}
      </p>
      <button
        type="button"
        onClick={() =>
          onAddToConversation({ id: "reef", label: "North reef", text: "the reef in the north" })
        }
      >
        Ask about it
      </button>
      {newConversationInput}
    </section>
  );
}

/**
 * The presentation may come without startConversation, and then a click does nothing.
 */
function CallBody() {
  const { startConversation } = usePresentation();
  return (
    <button type="button" onClick={() => startConversation?.({ question: "say The south is longer" })}>
      Body of the call
    </button>
  );
}

/**
 * What the three entries have in common. The first adds a pinned place and its own input, so
 * entries with and without these stand side by side.
 */
const entry = { icon: Icon, showInMenu: true, Component: AppPage };

export const pluginUis: PluginUi[] = [
  {
    id: "filled",
    Icon,
    toolUi: {
      presenters: [
        {
          server: "reefs",
          tool: "measure",
          Icon,
          Body: CallBody,
          Label: says("Label of the call"),
          labelKey: "web:nav.more",
          doneLabelKey: "web:nav.more",
        },
      ],
    },
    uiSlots: {
      composerSlot: {
        // The default covers undefined, so the slot can be told apart before and after a
        // conversation exists.
        Component: ({ conversationId = "no conversation" }) => (
          <span>Slot of the composer for {conversationId}</span>
        ),
      },
      eventObserver: {
        useEventObserver: () => ({
          onEvent: ({ name }) => void events.push(name),
          // A reconnect drops the names gathered so far and leaves "open" as the first, so what
          // follows it came after the reconnect.
          onReconnect: () => {
            events = ["open"];
          },
        }),
      },
    },
    appUi: {
      // Both host and baseUrl have to be there. If either is missing, the page reads "nobody",
      // just as without a Provider.
      Provider: ({ host, baseUrl, children }) => (
        <Surroundings value={host && baseUrl ? "its provider" : "nobody"}>{children}</Surroundings>
      ),
      entries: [
        {
          ...entry,
          id: "main",
          titleKey: "web:Reef map",
          pinnedInMenu: true,
          newConversationInput: { placeholderKey: "composer.placeholder" },
        },
        { ...entry, id: "second", titleKey: "web:Reef list" },
        { ...entry, id: "third", titleKey: "web:Reef log" },
      ],
    },
  },
];
