import {
  createHashHistory,
  createRootRoute,
  createRoute,
  createRouter,
  lazyRouteComponent,
  type RouteComponent,
} from "@tanstack/react-router";
import { HomeRoute } from "../layouts/home-route.tsx";
import { MainLayout } from "../layouts/main-layout.tsx";
import { SettingsLayout } from "../settings/settings-layout.tsx";
import { NotFoundPage } from "./not-found.tsx";
import { Failure, FrameFailure, PageFailure } from "./page-failure.tsx";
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

const conversationRoute = createRoute({
  getParentRoute: () => frameRoute,
  path: "/conversation/$conversationId",
  component: lazyRouteComponent(() => import("../layouts/conversation-route.tsx"), "ConversationRoute"),
});

const settingRoute = createRoute({
  getParentRoute: () => frameRoute,
  path: "/setting",
  component: SettingsLayout,
  staticData: { hasOwnSidebar: true },
});

const generalPage = lazyRouteComponent(() => import("../settings/general-page.tsx"), "SettingGeneralPage");

/** Whoever asks for the settings without saying which gets these, without the detour of a second address. */
const settingIndexRoute = createRoute({
  getParentRoute: () => settingRoute,
  path: "/",
  component: generalPage,
  errorComponent: Failure,
});

const settingGeneralRoute = createRoute({
  getParentRoute: () => settingRoute,
  path: "/general",
  component: generalPage,
  errorComponent: Failure,
});

const settingAboutRoute = createRoute({
  getParentRoute: () => settingRoute,
  path: "/aboutus",
  component: lazyRouteComponent(() => import("../settings/about-page.tsx"), "SettingAboutPage"),
  errorComponent: Failure,
});

const unknownRoute = createRoute({ getParentRoute: () => frameRoute, path: "$", component: NotFoundPage });

const routeTree = rootRoute.addChildren([
  frameRoute.addChildren([
    homeRoute,
    conversationRoute,
    settingRoute.addChildren([settingIndexRoute, settingGeneralRoute, settingAboutRoute]),
    unknownRoute,
  ]),
]);

/** With hash history the route stands behind "#", so that a reload finds the same page file. */
export function createAppRouter(useHashRouter: boolean) {
  return createRouter({
    routeTree,
    history: useHashRouter ? createHashHistory() : undefined,
    defaultErrorComponent: PageFailure,
  });
}

declare module "@tanstack/react-router" {
  interface Register {
    router: ReturnType<typeof createAppRouter>;
  }
}
