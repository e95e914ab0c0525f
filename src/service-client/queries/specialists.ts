/*
 * Keeps the list of specialists and single definitions in the query cache and changes them through
 * the client. A switch shows its result before the service has answered, while an upload or a
 * removal waits for the service and then for the refresh. Definitions lie below the list's key, so
 * whatever refreshes the list reaches them as well.
 */
import { useQuery, useQueryClient } from "@tanstack/react-query";
import { useSpecialistsClient } from "../client-context.ts";
import { useSwitches, withNamedSwitched } from "./switches.ts";

const SPECIALISTS_QUERY_KEY = ["orvek-specialists"] as const;
const contentKey = (name: string) => [...SPECIALISTS_QUERY_KEY, "content", name] as const;

/** The helpers that agents can send to work, with everything that changes them. A failed change rejects. */
export function useSpecialists() {
  const client = useSpecialistsClient();
  const queryClient = useQueryClient();
  const query = useQuery({
    queryKey: SPECIALISTS_QUERY_KEY,
    queryFn: client.listSpecialists,
  });
  const setEnabled = useSwitches({
    queryKey: SPECIALISTS_QUERY_KEY,
    withSwitched: withNamedSwitched,
    change: (name, enabled) => (enabled ? client.enableSpecialist(name) : client.disableSpecialist(name)),
  });
  const refetch = () => queryClient.invalidateQueries({ queryKey: SPECIALISTS_QUERY_KEY });
  return {
    specialists: query.data ?? [],
    query,
    setEnabled,
    async upload(file: File): Promise<void> {
      await client.uploadSpecialist(file);
      await refetch();
    },
    async remove(name: string): Promise<void> {
      await client.deleteSpecialist(name);
      // Goes before the refresh, which matches keys by their beginning and would otherwise ask
      // again for a deleted definition that is still on screen.
      queryClient.removeQueries({ queryKey: contentKey(name) });
      await refetch();
    },
  };
}

/** What the definition says, word for word. */
export function useSpecialistContent(name: string) {
  const client = useSpecialistsClient();
  return useQuery({ queryKey: contentKey(name), queryFn: () => client.specialistContent(name) });
}
