/*
 * Describes the cron plugin to the host: how its tool calls are drawn, how its messages look, and
 * which page it adds to the menu. The page and the tool call views are loaded only when they are
 * first drawn, whereas the provider, the event observer and the fired message are imported at
 * once.
 */
import { Clock } from "lucide-react";
import { type ComponentType, lazy, Suspense } from "react";
import type { McpToolPresenter, PluginAppProps, PluginUi } from "#plugin-ui/plugin-ui.ts";
import type { ToolCallView } from "#transcript/tool-calls/readers.ts";
import { CronApiClientProvider, useCronEventObserver } from "./cron-client.tsx";
import { CronFiredMessage } from "./fired-message.tsx";

/**
 * `lazy` wants a module with a default export, so the named one is wrapped.
 */
const CronPage = lazy(async () => ({ default: (await import("./cron-page.tsx")).CronPage }));

/** They stand on the conversation's pieces, which come with its page. */
const calls = () => import("./tool-calls.tsx");
/**
 * These three share one module, which is loaded once however many of them are drawn.
 */
const CronToolLabel = lazy(async () => ({ default: (await calls()).CronToolLabel }));
const CronCreateCard = lazy(async () => ({ default: (await calls()).CronCreateCard }));
const CronAnswer = lazy(async () => ({ default: (await calls()).CronAnswer }));

/**
 * Built while the module loads, so the lazy components must be defined above it. `presenter` and
 * `CronApp` may stand below because function declarations are hoisted.
 */
export const cronUi: PluginUi = {
  id: "cron",
  Icon: Clock,
  toolUi: {
    presenters: [
      // The user should see when his task runs, also once the agent's steps are folded away.
      { ...presenter("create", CronCreateCard), stayOpen: true, visual: () => true },
      presenter("list", CronAnswer),
      presenter("update", CronAnswer),
      presenter("delete", CronAnswer),
    ],
  },
  uiSlots: {
    eventObserver: { useEventObserver: useCronEventObserver },
    userMessage: { Component: CronFiredMessage },
  },
  appUi: {
    Provider: CronApiClientProvider,
    entries: [
      {
        id: "main",
        titleKey: "plugin-cron:title",
        icon: Clock,
        showInMenu: true,
        pinnedInMenu: true,
        newConversationInput: { placeholderKey: "plugin-cron:assistantPlaceholder" },
        Component: CronApp,
      },
    ],
  },
};

function CronApp(props: PluginAppProps) {
  // Without a fallback, nothing is drawn until the page's code has arrived.
  return (
    <Suspense>
      <CronPage {...props} />
    </Suspense>
  );
}

/**
 * The verb makes both the tool's name and its label key: "create" gives `cron_create` and
 * `plugin-cron:verb.create`. The label is the same before and after the call is done.
 */
function presenter(verb: string, Body: ComponentType<{ view: ToolCallView }>): McpToolPresenter {
  const labelKey = `plugin-cron:verb.${verb}`;
  return {
    server: "orvek-cron",
    tool: `cron_${verb}`,
    Icon: Clock,
    Body,
    Label: ({ view }) => (
      <Suspense>
        <CronToolLabel verbKey={labelKey} view={view} />
      </Suspense>
    ),
    collapsible: true,
    labelKey,
    doneLabelKey: labelKey,
  };
}
