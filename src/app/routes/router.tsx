import {
  createHashHistory,
  createRootRoute,
  createRoute,
  createRouter,
  type RouteComponent,
} from "@tanstack/react-router";
import { MainLayout } from "../layouts/main-layout.tsx";
import { NotFound } from "./not-found.tsx";
import { RootRoute } from "./root-route.tsx";

const rootRoute = createRootRoute({ component: RootRoute as RouteComponent, notFoundComponent: NotFound });

const homeRoute = createRoute({
  getParentRoute: () => rootRoute,
  path: "/",
  component: HomeRoute,
});

const conversationRoute = createRoute({
  getParentRoute: () => rootRoute,
  path: "/conversation/$conversationId",
  component: ConversationRoute,
});

const routeTree = rootRoute.addChildren([homeRoute, conversationRoute]);

/** With hash history the route stands behind "#", so that a reload finds the same page file. */
export function createAppRouter(useHashRouter: boolean) {
  return createRouter({ routeTree, history: useHashRouter ? createHashHistory() : undefined });
}

declare module "@tanstack/react-router" {
  interface Register {
    router: ReturnType<typeof createAppRouter>;
  }
}

function HomeRoute() {
  return <MainLayout />;
}

function ConversationRoute() {
  const { conversationId } = conversationRoute.useParams();
  return <MainLayout conversationId={conversationId} />;
}
