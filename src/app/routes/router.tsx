import {
  createHashHistory,
  createRootRoute,
  createRoute,
  createRouter,
  type RouteComponent,
} from "@tanstack/react-router";
import { HomePage } from "../layouts/home-page.tsx";
import { MainLayout } from "../layouts/main-layout.tsx";
import { OpenConversation } from "../layouts/open-conversation.tsx";
import { NotFound } from "./not-found.tsx";
import { RootRoute } from "./root-route.tsx";

const rootRoute = createRootRoute({ component: RootRoute as RouteComponent, notFoundComponent: NotFound });

/** Every page stands in its frame. */
const frameRoute = createRoute({ getParentRoute: () => rootRoute, id: "frame", component: MainLayout });

const homeRoute = createRoute({ getParentRoute: () => frameRoute, path: "/", component: HomePage });

const conversationRoute = createRoute({
  getParentRoute: () => frameRoute,
  path: "/conversation/$conversationId",
  component: ConversationRoute,
});

const routeTree = rootRoute.addChildren([frameRoute.addChildren([homeRoute, conversationRoute])]);

/** With hash history the route stands behind "#", so that a reload finds the same page file. */
export function createAppRouter(useHashRouter: boolean) {
  return createRouter({ routeTree, history: useHashRouter ? createHashHistory() : undefined });
}

declare module "@tanstack/react-router" {
  interface Register {
    router: ReturnType<typeof createAppRouter>;
  }
}

function ConversationRoute() {
  const { conversationId } = conversationRoute.useParams();
  return <OpenConversation conversationId={conversationId} />;
}
