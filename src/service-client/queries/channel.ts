import { useMutation, useQuery, useQueryClient } from "@tanstack/react-query";
import { useChannelClient } from "../client-context.ts";

const CHANNEL_QUERY_KEY = ["orvek-channel"] as const;
const CHANNEL_REFETCH_MS = 5000;

/** The way in from chats elsewhere. While it is open, its state is asked for again and again: it may break by itself. */
export function useChannel() {
  const client = useChannelClient();
  const query = useQuery({
    queryKey: CHANNEL_QUERY_KEY,
    queryFn: client.getChannel,
    refetchInterval: ({ state: { data } }) => (data?.status.running ? CHANNEL_REFETCH_MS : false),
  });
  const { mutateAsync: updateSettings } = useChannelChange(client.updateSettings);
  const { mutateAsync: start, isPending: isStarting } = useChannelChange(client.start);
  const { mutateAsync: stop, isPending: isStopping } = useChannelChange(client.stop);
  return {
    state: query.data,
    query,
    updateSettings,
    start: () => start(undefined),
    stop: () => stop(undefined),
    isStarting,
    isStopping,
  };
}

/** Done when the page knows what has come of it, also of a change that has failed. */
function useChannelChange<Input, Answer>(change: (input: Input) => Promise<Answer>) {
  const queryClient = useQueryClient();
  return useMutation({
    mutationFn: (input: Input) => change(input),
    onSettled: () => queryClient.invalidateQueries({ queryKey: CHANNEL_QUERY_KEY }),
  });
}
