/*
 * Nests the providers that the matched page stands in, and hands the outermost one the service's
 * address and a way to open a conversation. Outlet draws the page itself, below the account
 * providers and the gate, while NotificationBridge sits beside them.
 */
import { Outlet, useNavigate } from "@tanstack/react-router";
import { useCallback } from "react";
import { AcpProvider } from "#agent/provider/acp-provider.tsx";
import { AccountGate } from "../account/account-gate.tsx";
import { AccountProvider, AccountUserProfile } from "../account/account-provider.tsx";
import { useApiBase } from "../api-base.ts";
import { NotificationBridge } from "../notification-bridge.tsx";

/** Around every page. */
export function RootRoute() {
  const { apiBaseUrl } = useApiBase();
  const navigate = useNavigate();
  // Kept between renders, so that AcpProvider gets a new callback only when navigate changes.
  const openConversation = useCallback(
    (conversationId: string) =>
      void navigate({ to: "/conversation/$conversationId", params: { conversationId } }),
    [navigate],
  );
  return (
    <AcpProvider apiBaseUrl={apiBaseUrl} onOpenConversation={openConversation}>
      <NotificationBridge />
      <AccountProvider>
        <AccountGate>
          <AccountUserProfile>
            <Outlet />
          </AccountUserProfile>
        </AccountGate>
      </AccountProvider>
    </AcpProvider>
  );
}
