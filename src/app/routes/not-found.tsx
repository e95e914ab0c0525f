/*
 * Tells the user that nothing was found and offers a link to the start page, either as a bare
 * message to set into a page or wrapped in the frame's top bar and body as a page of its own.
 */
import { Link } from "@tanstack/react-router";
import { SearchX } from "lucide-react";
import { useTranslation } from "react-i18next";
import { buttonLook } from "#ui/button.tsx";
import { EmptyState } from "#ui/empty-state.tsx";
import { AppBody, AppMain, AppTopbar } from "../layouts/app-shell.tsx";

/** For a conversation that doesn't exist. */
export function NotFound() {
  const { t } = useTranslation("web");
  return (
    <EmptyState icon={SearchX} title={t("notFound.title")} className="m-auto">
      <Link to="/" className={buttonLook()}>
        {t("notFound.action")}
      </Link>
    </EmptyState>
  );
}

/** For an address that doesn't exist. */
export function NotFoundPage() {
  return (
    <AppMain>
      <AppTopbar />
      <AppBody>
        <NotFound />
      </AppBody>
    </AppMain>
  );
}
