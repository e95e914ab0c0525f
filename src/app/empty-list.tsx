/*
 * Fills the place of a list that has no entries: blank while the first answer is awaited, an error
 * with a retry button if that first load failed, else the plain empty state.
 */
import type { UseQueryResult } from "@tanstack/react-query";
import { CircleAlert } from "lucide-react";
import { useTranslation } from "react-i18next";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { Button } from "#ui/button.tsx";
import { EmptyState } from "#ui/empty-state.tsx";
import type { IconSource } from "#ui/icon.tsx";

type Asked = Pick<UseQueryResult, "isLoading" | "isLoadingError" | "isFetching" | "error" | "refetch">;

/** Stands in place of a list without entries. Only the service's answer proves that there are none. */
export function EmptyList({ query, icon, title }: { query: Asked; icon: IconSource; title: string }) {
  if (query.isLoading) return null;
  // isLoadingError is set only when a fetch failed with no data at hand. A failed refetch of a
  // list already known to be empty therefore keeps the empty state.
  return query.isLoadingError ? <LoadFailure query={query} /> : <EmptyState icon={icon} title={title} />;
}

export function LoadFailure({ query, className }: { query: Asked; className?: string }) {
  const { t } = useTranslation("agent");
  return (
    <EmptyState
      icon={CircleAlert}
      title={t("git.loadFailed")}
      description={getErrorMessage(query.error)}
      className={className}
    >
      <Button size="sm" busy={query.isFetching} onClick={() => void query.refetch()}>
        {t("acp.retry")}
      </Button>
    </EmptyState>
  );
}
