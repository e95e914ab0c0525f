import { useMutation, useQuery } from "@tanstack/react-query";
import { useEffect, useRef } from "react";
import type { FailureWords } from "#service-api/failures.ts";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { useVantrelConnection } from "./connection-context.tsx";
import { resetAllPlatformQueries } from "./query-client.ts";

const LOGIN_SUCCESS_STATUSES: readonly unknown[] = ["authenticated", "refreshable"];
const LOGIN_FAILURE_STATUSES: readonly unknown[] = ["expired", "failed", "superseded"];
const DEFAULT_POLL_INTERVAL_S = 3;

export interface DeviceLoginFailure {
  /** The platform has ended the sign-in. */
  status?: string;
  /** The service could not begin it. */
  code?: string;
  message?: string;
}

/** A sign-in that the user approves on the platform's own page, while this one asks how far it is. */
export function useDeviceLogin({ onAuthenticated }: { onAuthenticated(): void }) {
  const { client, baseUrl, fixedBackendBaseUrl } = useVantrelConnection();
  const start = useMutation({
    mutationFn: (address: string) => client.authStart(fixedBackendBaseUrl ?? address),
  });
  const startView = start.data;
  const isWaiting = (status: unknown) =>
    !LOGIN_SUCCESS_STATUSES.includes(status) && !LOGIN_FAILURE_STATUSES.includes(status);
  const { flowId = "", interval = 0 } = startView ?? {};
  const poll = useQuery({
    // With the flow's id, or the next sign-in would begin with the last one's end.
    queryKey: ["vantrel-auth-poll", flowId],
    queryFn: () => client.authStatus(flowId),
    enabled: startView !== undefined && isWaiting(startView.status),
    refetchInterval: ({ state }) =>
      isWaiting(state.data?.status) && (interval > 0 ? interval : DEFAULT_POLL_INTERVAL_S) * 1000,
    // The user is in the browser meanwhile.
    refetchIntervalInBackground: true,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
  });
  const { status, message } = poll.data ?? startView ?? {};
  const succeeded = LOGIN_SUCCESS_STATUSES.includes(status);

  const authenticated = useRef(onAuthenticated);
  authenticated.current = onAuthenticated;
  useEffect(() => {
    if (!succeeded) return;
    resetAllPlatformQueries(baseUrl);
    authenticated.current();
  }, [succeeded, baseUrl]);

  let failure: DeviceLoginFailure | undefined;
  if (LOGIN_FAILURE_STATUSES.includes(status)) failure = { status, message };
  if (start.error) {
    const { code } = start.error as Partial<FailureWords>;
    failure = { code, message: getErrorMessage(start.error) };
  }
  return {
    startView,
    polling: startView !== undefined && isWaiting(status),
    starting: start.isPending,
    succeeded,
    failure,
    startLogin: start.mutate,
    reset: start.reset,
  };
}

const DEVICE_LOGIN_WINDOW_NAME = "vantrel-device-login";
const DEVICE_LOGIN_WINDOW_FEATURES = "popup,width=520,height=680";

/**
 * Shows the platform's page. Browsers open windows only in a click, before the address is known, so the answer opens an
 * empty one; the desktop opens none, and brings the address to the user's browser.
 */
export function useLoginPopup(verificationUri: string | undefined, isWanted: boolean): () => void {
  const popup = useRef<Window | null>(null);

  useEffect(() => {
    if (!verificationUri) return;
    const opened = popup.current;
    popup.current = null;
    if (!opened || opened.closed) {
      window.open(verificationUri, DEVICE_LOGIN_WINDOW_NAME, `${DEVICE_LOGIN_WINDOW_FEATURES},noopener`);
      return;
    }
    // The platform's page gets no hold on ours, and so ours none on it: the user closes it.
    opened.opener = null;
    opened.location.href = verificationUri;
  }, [verificationUri]);
  useEffect(() => {
    if (!isWanted) return;
    // It is still empty when the sign-in needed no page, or could not begin.
    return () => popup.current?.close();
  }, [isWanted]);

  return () => {
    popup.current = window.open("", DEVICE_LOGIN_WINDOW_NAME, DEVICE_LOGIN_WINDOW_FEATURES);
  };
}
