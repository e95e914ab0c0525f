import { Outlet } from "@tanstack/react-router";
import { AcpProvider } from "#agent/provider/acp-provider.tsx";
import { AccountGate } from "../account/account-gate.tsx";
import { AccountProvider, AccountUserProfile } from "../account/account-provider.tsx";
import { useApiBase } from "../api-base.ts";
import { NotificationBridge } from "../notification-bridge.tsx";

/** Around every page. */
export function RootRoute() {
  const { apiBaseUrl } = useApiBase();
  return (
    <AcpProvider apiBaseUrl={apiBaseUrl}>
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
