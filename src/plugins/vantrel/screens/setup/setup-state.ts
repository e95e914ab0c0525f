import { useMutation, useQuery, useQueryClient } from "@tanstack/react-query";
import { useEffect, useId, useSyncExternalStore } from "react";
import { pluginsQueryKey } from "#plugin-ui/plugins.ts";
import { useTellSkipped } from "#plugin-ui/skipped-skills.ts";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { useVantrelConnection } from "#vantrel-web/connection/connection-context.tsx";
import { useDeviceLogin } from "#vantrel-web/connection/device-login.ts";
import { resetPlatformQueriesAfterLogout } from "#vantrel-web/connection/query-client.ts";
import { isUnauthorized, subscribeUnauthorized } from "#vantrel-web/connection/unauthorized.ts";

const SETUP_INSTALL_STATUS_KEY = ["vantrel-install-status"];

/** How the user stands with the platform, and the steps that change it, while the dialog is open. */
export function useVantrelSetupState({
  isOpen,
  isAuthorized,
}: {
  isOpen: boolean;
  /** As the list of plug-ins says, which also hears of what agents do. */
  isAuthorized: boolean;
}) {
  const { client, baseUrl } = useVantrelConnection();
  const queryClient = useQueryClient();
  const tellSkipped = useTellSkipped();
  const isRefused = useSyncExternalStore(subscribeUnauthorized, () => isUnauthorized(baseUrl));
  const status = useQuery({
    // Whoever opens the dialog again wants to know how it is now.
    queryKey: [...SETUP_INSTALL_STATUS_KEY, useId()],
    queryFn: client.installStatus,
    enabled: isOpen,
    gcTime: 0,
  });
  const refresh = () =>
    Promise.all(
      [pluginsQueryKey, SETUP_INSTALL_STATUS_KEY].map((queryKey) =>
        queryClient.invalidateQueries({ queryKey }),
      ),
    );
  const login = useDeviceLogin({ onAuthenticated: () => void refresh() });
  const { reset } = login;
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is the change that counts
  useEffect(() => {
    if (!isAuthorized) reset();
    void queryClient.invalidateQueries({ queryKey: SETUP_INSTALL_STATUS_KEY });
  }, [isAuthorized]);
  const logout = useMutation({
    mutationFn: client.logout,
    async onSuccess() {
      reset();
      resetPlatformQueriesAfterLogout(baseUrl);
      await refresh();
    },
  });
  const bundle = useMutation({
    mutationFn: client.installBundle,
    onSuccess: ({ skipped }) => tellSkipped(skipped),
    onSettled: () => status.refetch(),
  });
  return {
    status,
    authorized: (status.data?.authorized === true && !isRefused) || login.succeeded,
    login,
    logout,
    logoutError: logout.error ? getErrorMessage(logout.error) : undefined,
    bundle,
  };
}
