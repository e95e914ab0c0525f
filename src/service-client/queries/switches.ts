import { type QueryKey, useMutation, useQueryClient } from "@tanstack/react-query";

/** Switches in a list that has been fetched. They show at once what the user wants, then what is true. */
export function useSwitches<List, Answer>({
  queryKey,
  withSwitched,
  change,
}: {
  queryKey: QueryKey;
  /** The list with one of its things switched. */
  withSwitched(list: List, id: string, enabled: boolean): List;
  change(id: string, enabled: boolean): Promise<Answer>;
}) {
  const queryClient = useQueryClient();
  const mutationKey = [...queryKey, "switch"];
  const show = (id: string, enabled: boolean) =>
    queryClient.setQueryData<List>(queryKey, (list) => list && withSwitched(list, id, enabled));

  const { mutateAsync } = useMutation({
    mutationKey,
    // One after the other, so that the last click decides.
    scope: { id: mutationKey.join() },
    mutationFn: ({ id, enabled }: { id: string; enabled: boolean }) => change(id, enabled),
    async onMutate({ id, enabled }) {
      // An answer that is still on its way would show the old state again.
      await queryClient.cancelQueries({ queryKey });
      show(id, enabled);
    },
    onError: (_error, { id, enabled }) => void show(id, !enabled),
    onSettled: () => {
      if (queryClient.isMutating({ mutationKey }) === 1) return queryClient.invalidateQueries({ queryKey });
    },
  });
  /** Rejects when it has failed. */
  return (id: string, enabled: boolean): Promise<Answer> => mutateAsync({ id, enabled });
}

/** For things that their names tell apart. */
export const withNamedSwitched = <Thing extends { name: string; enabled: boolean }>(
  things: Thing[],
  name: string,
  enabled: boolean,
): Thing[] => things.map((thing) => (thing.name === name ? { ...thing, enabled } : thing));
