import { useRouter } from "@tanstack/react-router";
import { useEffect, useRef, useState } from "react";

/** State that ends with the page on screen, for what is open in the sidebar, which itself outlives the pages. */
export function usePageState<T>(initial: T): [T, (value: T) => void] {
  const router = useRouter();
  const beginning = useRef(initial);
  const [state, setState] = useState(initial);
  useEffect(
    () => router.subscribe("onBeforeLoad", ({ pathChanged }) => pathChanged && setState(beginning.current)),
    [router],
  );
  return [state, setState];
}
