/*
 * Draws the shared shell, column and header around a capability page's own content. The tabs have
 * route paths as their values: `path` marks the current one, and picking another navigates there.
 * No selection is kept here, so the tabs change only when the page that the route shows passes
 * another path.
 */
import { useNavigate } from "@tanstack/react-router";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { PageColumn, PageHeader } from "#ui/page-header.tsx";
import { TabList, Tabs } from "#ui/tabs.tsx";
import { AppBody, AppMain } from "../layouts/app-shell.tsx";
import { CAPABILITY_PAGES, type CapabilityPath } from "./pages.ts";

/** The frame of these pages. Its tabs lead from one page to the next. */
export function CapabilityPage({
  path,
  actions,
  children,
}: {
  /**
   * Has to be the path of the page that renders this frame, or the wrong tab is marked.
   */
  path: CapabilityPath;
  /** Stand at the end of the heading. */
  actions?: ReactNode;
  children: ReactNode;
}) {
  const { t } = useTranslation("agent");
  const navigate = useNavigate();
  // Labels are translation keys, looked up on each render so that they follow the language.
  const tabs = CAPABILITY_PAGES.map((page) => ({ value: page.path, label: t(page.label) }));
  return (
    <AppMain>
      <AppBody>
        <PageColumn>
          <PageHeader
            title={
              <>
                <h1 className="sr-only">{t("capabilityPage.pageTitle")}</h1>
                <Tabs value={path} onValueChange={(to) => void navigate({ to })}>
                  <TabList look="title" tabs={tabs} aria-label={t("capabilityPage.pageTitle")} />
                </Tabs>
              </>
            }
            description={t("capabilityPage.pageDesc")}
            actions={actions}
          />
          {children}
        </PageColumn>
      </AppBody>
    </AppMain>
  );
}
