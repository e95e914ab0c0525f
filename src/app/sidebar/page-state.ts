import { useLocation, useRouter } from "@tanstack/react-router";
import { useCallback, useState } from "react";

/** State that ends with the page on screen, for what is open in the sidebar, which itself outlives the pages. */
export function usePageState<T>(initial: T): [T, (value: T) => void] {
  const router = useRouter();
  const page = useLocation({ select: ({ pathname }) => pathname });
  const [state, setState] = useState({ page, value: initial });
  const setValue = useCallback(
    (value: T) => setState({ page: router.state.location.pathname, value }),
    [router],
  );
  return [state.page === page ? state.value : initial, setValue];
}
