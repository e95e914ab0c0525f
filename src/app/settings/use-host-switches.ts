import { useQuery, useQueryClient } from "@tanstack/react-query";

type Switches<Name extends string> = Record<Name, boolean>;

/**
 * Switches that the desktop keeps. A flip shows at once and is taken back when the desktop could not store it; before
 * the first answer there is nothing to flip. `key` tells one set of switches from another.
 */
export function useHostSwitches<Name extends string>(
  key: string,
  load: () => Promise<Switches<Name>>,
  save: (name: Name, on: boolean) => Promise<void>,
): { switches: Switches<Name> | undefined; flip(name: Name, on: boolean): Promise<"stored" | "failed"> } {
  const queryClient = useQueryClient();
  const queryKey = ["host-switches", key];
  const { data: switches } = useQuery({
    queryKey,
    queryFn: load,
    retry: false,
    refetchOnWindowFocus: false,
  });

  async function flip(name: Name, on: boolean) {
    const show = (value: boolean) =>
      queryClient.setQueryData<Switches<Name>>(queryKey, (now) => now && { ...now, [name]: value });
    await queryClient.cancelQueries({ queryKey });
    show(on);
    try {
      await save(name, on);
      return "stored";
    } catch {
      show(!on);
      return "failed";
    }
  }
  return { switches, flip };
}
