/*
 * Shows a plug-in's page inside a tab with a router that lives in memory, apart from the one of
 * the window. The component builds that router from the tab's route and passes the callbacks and
 * conversation id down by context, since the router, not this component, renders the page. The
 * page then looks up the plug-in's entry from the route's parameters and draws it, or a short
 * message if there is none.
 */
import {
  type AnyRouter,
  createMemoryHistory,
  createRootRoute,
  createRoute,
  createRouter,
  RouterProvider,
  useParams,
} from "@tanstack/react-router";
import { createContext, useContext, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { pluginIdFromAppRoute } from "#plugin-ui/look-ups.ts";
import type { PluginAppProps } from "#plugin-ui/plugin-ui.ts";
import { PluginSetupDialog } from "../capabilities/plugin-setup-dialog.tsx";
import { findPluginApp, PLUGIN_APP_ROUTE } from "./find-plugin-app.ts";

type Surroundings = Pick<
  PluginAppProps,
  "onOpenSetup" | "onOpenPlugins" | "onAddToConversation" | "conversationId"
>;

/**
 * Null stands for a page drawn outside the provider, which EmbeddedPage answers with the message
 * for an unknown app.
 */
const SurroundingsContext = createContext<Surroundings | null>(null);

/** A plug-in's page in a tab. It moves among its own pages by a router of its own, and the window stays where it is. */
export function EmbeddedPluginApp({
  route,
  ...surroundings
}: Omit<Surroundings, "onOpenSetup"> & { route: string }) {
  // Kept until the route changes. A new router on each render would throw the reader back to the
  // first page of the tab.
  const router = useMemo(() => createTabRouter(route), [route]);
  const [isSettingUp, setSettingUp] = useState(false);
  return (
    <>
      <SurroundingsContext value={{ ...surroundings, onOpenSetup: () => setSettingUp(true) }}>
        <RouterProvider router={router} />
      </SurroundingsContext>
      <PluginSetupDialog
        pluginId={isSettingUp ? pluginIdFromAppRoute(route) : undefined}
        onClose={() => setSettingUp(false)}
      />
    </>
  );
}

/** Its type is not the window's, whose routes it lacks. */
function createTabRouter(route: string): AnyRouter {
  const root = createRootRoute();
  const page = createRoute({ getParentRoute: () => root, path: PLUGIN_APP_ROUTE, component: EmbeddedPage });
  // An address that doesn't match the one route, and an error thrown while the page is drawn, both
  // end in the same message inside the tab.
  return createRouter({
    routeTree: root.addChildren([page]),
    history: createMemoryHistory({ initialEntries: [route] }),
    defaultErrorComponent: UnknownPluginApp,
    defaultNotFoundComponent: UnknownPluginApp,
  });
}

function EmbeddedPage() {
  const surroundings = useContext(SurroundingsContext);
  const { pluginId = "", _splat } = useParams({ strict: false }) as { pluginId?: string; _splat?: string };
  // For "/apps/p1/main/a/b" the id is "p1" and the splat "main/a/b", which gives the entry
  // "p1/main" and the subPath "a/b".
  const { entry, subPath } = findPluginApp(pluginId, _splat);
  if (!entry || !surroundings) return <UnknownPluginApp />;
  return <entry.Component {...surroundings} subPath={subPath} embedded />;
}

export function UnknownPluginApp() {
  const { t } = useTranslation("web");
  return <p className="m-auto text-muted-foreground">{t("pluginApp.unknown")}</p>;
}
