import type { ReactNode } from "react";
import { PageColumn, PageHeader } from "#ui/page-header.tsx";

/** One page of the settings: its heading, and below it what can be set. */
export function SettingsPage({
  title,
  titleAfter,
  description,
  actions,
  children,
}: {
  title: string;
  titleAfter?: ReactNode;
  description?: string | undefined;
  actions?: ReactNode;
  children: ReactNode;
}) {
  return (
    <PageColumn>
      <PageHeader title={title} titleAfter={titleAfter} description={description} actions={actions} />
      {children}
    </PageColumn>
  );
}
