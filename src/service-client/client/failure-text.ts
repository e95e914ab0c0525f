import i18next from "i18next";
import type { FailureValues, FailureWords } from "#service-api/failures.ts";
import { isPlainObject, nonEmptyString } from "#transcript/values.ts";

/** Says a failure in the user's language, or in the service's English where there is no text for its code. */
export function failureText({ error, code, values }: FailureWords): string {
  const key = code?.includes(":") ? code : `failures:${code}`;
  return code && i18next.exists(key) ? i18next.t(key, { ...values }) : error;
}

/** What the body of a failed call tells; a page of a proxy in between tells nothing. */
export function readFailure(body: unknown): Partial<FailureWords> {
  if (!isPlainObject(body)) return {};
  const { error, code, values } = body;
  return {
    ...(typeof error === "string" && { error }),
    ...(nonEmptyString(code) && { code: String(code) }),
    ...(isPlainObject(values) && { values: values as FailureValues }),
  };
}
