/*
 * Lays out the page of the scheduled tasks: a header with a status filter, the input handed in by
 * the host, and the list. The chosen filter lives here and is passed down, while opening a
 * conversation comes from the cron host.
 */
import { ListFilter } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { PluginAppProps } from "#plugin-ui/plugin-ui.ts";
import { PageColumn, PageHeader } from "#ui/page-header.tsx";
import { Select } from "#ui/select.tsx";
import { useCronHost } from "./cron-client.tsx";
import { CronJobList } from "./cron-job-list.tsx";

/**
 * Each value serves both as the status that the list compares with and as the end of a translation
 * key, so a new one needs its `filter.` text.
 */
const FILTERS = ["active", "paused", "done"] as const;

/** All tasks, below the field in which the user describes a new one to his agent. */
export function CronPage({ newConversationInput }: PluginAppProps) {
  const { t } = useTranslation("plugin-cron");
  const { openConversation } = useCronHost();
  const [filter, setFilter] = useState<(typeof FILTERS)[number]>("active");
  return (
    <PageColumn>
      <PageHeader
        title={t("title")}
        description={t("pageDesc")}
        actions={
          <Select
            size="sm"
            className="w-32"
            aria-label={t("filter.label")}
            icon={ListFilter}
            options={FILTERS.map((value) => ({ value, label: t(`filter.${value}`) }))}
            value={filter}
            onValueChange={setFilter}
          />
        }
      />
      {newConversationInput}
      <CronJobList statusFilter={filter} onOpenConversation={openConversation} />
    </PageColumn>
  );
}
