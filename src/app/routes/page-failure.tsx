import type { ErrorComponentProps } from "@tanstack/react-router";
import { useTranslation } from "react-i18next";
import { Button } from "#ui/button.tsx";
import { AppBody, AppMain, AppTopbar } from "../layouts/app-shell.tsx";

/** In place of a page that could not be loaded or drawn; what stands around it goes on working. */
export function PageFailure(props: ErrorComponentProps) {
  return (
    <AppMain>
      <AppTopbar />
      <AppBody>
        <Failure {...props} />
      </AppBody>
    </AppMain>
  );
}

/** The same where not even the frame around the pages could be drawn. */
export function FrameFailure(props: ErrorComponentProps) {
  return (
    <main className="flex h-full bg-background">
      <Failure {...props} />
    </main>
  );
}

/** For a place inside a page. */
export function Failure({ error }: ErrorComponentProps) {
  const { t } = useTranslation("web");
  return (
    <div role="alert" className="m-auto flex max-w-120 flex-col items-center gap-3 p-6 text-center">
      <p>{t("pageFailure.title")}</p>
      <p className="select-text text-muted-foreground text-xs wrap-anywhere">
        {error instanceof Error ? error.message : String(error)}
      </p>
      {/* Only a new page asks again for a script that could not be loaded. */}
      <Button onClick={() => location.reload()}>{t("pageFailure.action")}</Button>
    </div>
  );
}
