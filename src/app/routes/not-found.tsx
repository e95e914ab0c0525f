import { Link } from "@tanstack/react-router";
import { useTranslation } from "react-i18next";
import { buttonLook } from "#ui/button.tsx";
import { AppBody, AppMain, AppTopbar } from "../layouts/app-shell.tsx";

/** For a conversation that doesn't exist. */
export function NotFound() {
  const { t } = useTranslation("web");
  return (
    <div className="m-auto flex flex-col items-center gap-3 p-6">
      <p className="text-muted-foreground">{t("notFound.title")}</p>
      <Link to="/" className={buttonLook()}>
        {t("notFound.action")}
      </Link>
    </div>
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
