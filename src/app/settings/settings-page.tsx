import type { ReactNode } from "react";
import { PageHeader } from "#ui/page-header.tsx";
import { ScrollArea } from "#ui/scroll-area.tsx";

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
    <ScrollArea className="flex-1">
      <div className="mx-auto flex w-full max-w-4xl flex-col gap-6 p-6 pt-14">
        <PageHeader title={title} titleAfter={titleAfter} description={description} actions={actions} />
        {children}
      </div>
    </ScrollArea>
  );
}
