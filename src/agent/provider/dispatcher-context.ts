/*
 * Hands out the event dispatcher from the context; without one, each calling component makes its
 * own and keeps it for as long as its query client stays the same.
 */
import { useQueryClient } from "@tanstack/react-query";
import { createContext, useContext, useMemo } from "react";
import { type AcpEventDispatcher, createAcpEventDispatcher } from "../events/event-dispatcher.ts";

export const AcpEventDispatcherContext = createContext<AcpEventDispatcher | undefined>(undefined);

export function useAcpEventDispatcher(): AcpEventDispatcher {
  const given = useContext(AcpEventDispatcherContext);
  const queryClient = useQueryClient();
  return useMemo(() => given ?? createAcpEventDispatcher({ queryClient }), [given, queryClient]);
}
