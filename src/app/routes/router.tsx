/*
 * Assembles the tree of addresses and makes the router from it. Around a page stand the root with
 * its providers, then the frame with the main layout, and for settings one more layout. A failure
 * is shown by the failing route's own errorComponent, or by PageFailure where it names none.
 */
import {
  createHashHistory,
  createRootRoute,
  createRoute,
  createRouter,
  lazyRouteComponent,
  type RouteComponent,
} from "@tanstack/react-router";
import type { ContextInfo } from "#agent/view/composer/editor/chip-nodes.tsx";
import { HomeRoute } from "../layouts/home-route.tsx";
import { MainLayout } from "../layouts/main-layout.tsx";
import { PLUGIN_APP_ROUTE } from "../plugin-apps/find-plugin-app.ts";
import { SettingsLayout } from "../settings/settings-layout.tsx";
import { NotFoundPage } from "./not-found.tsx";
import { Failure, FrameFailure, PageFailure } from "./page-failure.tsx";
import { SETTINGS_PAGES } from "./pages.ts";
import { RootRoute } from "./root-route.tsx";

const rootRoute = createRootRoute({
  component: RootRoute as RouteComponent,
  errorComponent: FrameFailure,
});

/** Every page stands in its frame. */
const frameRoute = createRoute({
  getParentRoute: () => rootRoute,
  id: "frame",
  component: MainLayout,
  errorComponent: FrameFailure,
});

const homeRoute = createRoute({ getParentRoute: () => frameRoute, path: "/", component: HomeRoute });

/**
 * useConversationNav relies on the parameter's name: it reads conversationId from the params of
 * the deepest match.
 */
const conversationRoute = createRoute({
  getParentRoute: () => frameRoute,
  path: "/conversation/$conversationId",
  component: lazyRouteComponent(() => import("../layouts/conversation-route.tsx"), "ConversationRoute"),
});

const pluginsRoute = createRoute({
  getParentRoute: () => frameRoute,
  path: "/plugins",
  component: lazyRouteComponent(() => import("../capabilities/plugins-page.tsx"), "PluginsPage"),
});

const skillsRoute = createRoute({
  getParentRoute: () => frameRoute,
  path: "/skills",
  component: lazyRouteComponent(() => import("../capabilities/skills-page.tsx"), "SkillsPage"),
});

const specialistsRoute = createRoute({
  getParentRoute: () => frameRoute,
  path: "/specialists",
  component: lazyRouteComponent(() => import("../capabilities/specialists-page.tsx"), "SpecialistsPage"),
});

const pluginAppRoute = createRoute({
  getParentRoute: () => frameRoute,
  path: PLUGIN_APP_ROUTE,
  component: lazyRouteComponent(() => import("../plugin-apps/plugin-app-page.tsx"), "PluginAppPage"),
});

/**
 * An id instead of a path puts SettingsLayout around the children and leaves their addresses as
 * written, such as "/setting/mcp".
 */
const settingRoute = createRoute({
  getParentRoute: () => frameRoute,
  id: "setting",
  component: SettingsLayout,
  staticData: { hasOwnSidebar: true },
});

/** Whoever asks for the settings without saying which gets the first, without the detour of a second address. */
const settingIndexRoute = createRoute({
  getParentRoute: () => settingRoute,
  path: "/setting",
  component: SETTINGS_PAGES[0].component,
  errorComponent: Failure,
});

/**
 * One route for each entry. A page that throws is replaced by Failure in its own place, with
 * SettingsLayout still around it.
 */
const settingPageRoutes = SETTINGS_PAGES.map(({ path, component }) =>
  createRoute({ getParentRoute: () => settingRoute, path, component, errorComponent: Failure }),
);

/**
 * "$" takes whatever no other path matches. The router ranks it below exact and parameter paths,
 * so its place in the list does not matter.
 */
const unknownRoute = createRoute({ getParentRoute: () => frameRoute, path: "$", component: NotFoundPage });

/**
 * A route can be reached only once it is listed here, and its place has to agree with its
 * getParentRoute.
 */
const routeTree = rootRoute.addChildren([
  frameRoute.addChildren([
    homeRoute,
    conversationRoute,
    pluginsRoute,
    skillsRoute,
    specialistsRoute,
    pluginAppRoute,
    settingRoute.addChildren([settingIndexRoute, ...settingPageRoutes]),
    unknownRoute,
  ]),
]);

/** With hash history the route stands behind "#", so that a reload finds the same page file. */
export function createAppRouter(useHashRouter: boolean) {
  // An undefined history lets the router fall back to the browser's own, with plain paths.
  return createRouter({
    routeTree,
    history: useHashRouter ? createHashHistory() : undefined,
    defaultErrorComponent: PageFailure,
  });
}

declare module "@tanstack/react-router" {
  // Tells the library's types which routes exist, so that navigate checks addresses and params
  // against this tree.
  interface Register {
    router: ReturnType<typeof createAppRouter>;
  }

  /** Travels with a change of the page and stands in no address. */
  interface HistoryState {
    /** Goes into the prompt of the new conversation. */
    pendingMention?: ContextInfo;
    /** Becomes the prompt of the new conversation. */
    welcomePrompt?: string;
  }
}
