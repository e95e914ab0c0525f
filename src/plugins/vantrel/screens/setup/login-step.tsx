/*
 * Draws the login step from its props: the address field, the hint and link of a sign-in under
 * way, and the last failure. It holds no state but a ref for the focus; typing goes up through
 * `onAddressChange`, and starting is left to the submit of the dialog around it. The three parts
 * are shown independently, so the caller keeps progress and failure apart.
 */
import { ExternalLink } from "lucide-react";
import { useEffect, useRef } from "react";
import { useTranslation } from "react-i18next";
import { WizardError } from "#plugin-ui/wizard/wizard-parts.tsx";
import { Button, buttonLook } from "#ui/button.tsx";
import { Field } from "#ui/field.tsx";
import { Icon } from "#ui/icon.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { TextInput } from "#ui/text-input.tsx";
import type { DeviceLoginFailure } from "#vantrel-web/connection/device-login.ts";

export function LoginStep({
  address,
  isAddressWrong,
  onAddressChange,
  isInProgress,
  verificationUri,
  polling,
  failure,
  onRetry,
}: {
  /** Absent where the release works with one platform only. */
  address?: string;
  isAddressWrong: boolean;
  onAddressChange(address: string): void;
  isInProgress: boolean;
  verificationUri?: string;
  /**
   * While this is false, a sign-in in progress shows the hint and the link without the spinner.
   */
  polling: boolean;
  failure?: DeviceLoginFailure;
  /**
   * The wizard passes `login.reset` here and not its `startLogin`.
   */
  onRetry(): void;
}) {
  const { t } = useTranslation("plugin-vantrel");
  // Stays null when `address` is absent and no field is drawn, hence the `?.` below.
  const field = useRef<HTMLInputElement>(null);
  // The button that led here is gone, and the focus with it.
  useEffect(() => field.current?.focus(), []);
  return (
    <div className="flex flex-col gap-4">
      {address !== undefined && (
        <Field
          label={t("backendLabel")}
          error={isAddressWrong && t("invalidUrl")}
          disabled={isInProgress}
          className="max-w-md"
        >
          <TextInput
            ref={field}
            type="url"
            autoComplete="off"
            spellCheck={false}
            placeholder={t("backendPlaceholder")}
            value={address}
            onValueChange={onAddressChange}
          />
        </Field>
      )}
      {isInProgress && (
        <div className="flex flex-col items-start gap-3">
          <p className="text-pretty">{t("deviceHint")}</p>
          {verificationUri && (
            <a href={verificationUri} target="_blank" rel="noreferrer" className={buttonLook()}>
              <Icon of={ExternalLink} />
              {t("openLinkFallback")}
            </a>
          )}
          {polling && (
            <p role="status" className="flex items-center gap-2 text-muted-foreground">
              <Spinner />
              {t("waiting")}
            </p>
          )}
        </div>
      )}
      {failure && (
        <div>
          <WizardError>{failureText(failure, t)}</WizardError>
          <Button className="mt-3" onClick={onRetry}>
            {t("harness-presentation:plugin.wizard.retry")}
          </Button>
        </div>
      )}
    </div>
  );
}

/**
 * The first match wins: a failure with status "expired" is shown as `pollStatus.expired` even if
 * it also carries a message. The message is used as it came, untranslated, and `loginFailed`
 * stands in only when there is none.
 */
function failureText({ status, code, message }: DeviceLoginFailure, t: (key: string) => string): string {
  if (status) return t(`pollStatus.${status}`);
  if (code === "NETWORK_UNREACHABLE") return t("networkUnreachable");
  return message ?? t("loginFailed");
}
