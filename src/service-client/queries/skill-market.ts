import { useMutation, useQuery } from "@tanstack/react-query";
import { useSkillsClient } from "../client-context.ts";
import { useTellOfSkills } from "./skills.ts";

const SKILL_MARKET_QUERY_KEY = ["skill-market"] as const;
const FRESH_MS = 5 * 60_000;

/** What can be had beyond what is installed. Without a market there is nothing, and that is known at once. */
export function useSkillMarket() {
  const client = useSkillsClient();
  const tellOfSkills = useTellOfSkills();
  const { data, isLoading, isError, refetch } = useQuery({
    queryKey: SKILL_MARKET_QUERY_KEY,
    queryFn: client.getMarketplace,
    staleTime: FRESH_MS,
    // The service has tried long enough.
    retry: false,
  });
  const { mutateAsync, isPending, variables } = useMutation({
    async mutationFn(id: string) {
      await client.installFromMarket(id);
      await Promise.all([refetch(), tellOfSkills()]);
    },
  });
  return {
    skills: data?.skills ?? [],
    tags: data?.tags ?? [],
    isLoading,
    isError,
    /** The one that is being installed. */
    installingId: isPending ? variables : undefined,
    /** Rejects when it has failed. */
    install: mutateAsync,
  };
}
