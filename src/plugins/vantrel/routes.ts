/*
 * Builds the HTTP routes through which the plug-in's pages ask about the sign-in, change it,
 * install the bundle, manage models and reach the platform. `signIn` holds the state; status
 * requests read what is stored and copy its edition into the active-edition file. The routes that
 * sign in or out don't run the consequences themselves: the listener given to `signIn.onChange`
 * does. Side work goes through `attempt`, which logs a failure and lets the request go on, while
 * errors of the main call end in `onError`.
 */
import type { HttpBindings } from "@hono/node-server";
import { RESPONSE_ALREADY_SENT } from "@hono/node-server/utils/response";
import { type Context, Hono } from "hono";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { PluginRouteApp, PluginRouteContext } from "#harness-contract/plugins.ts";
import { codeOf, messageOf } from "#vantrel-sdk/core/errors.ts";
import { isHttpAddress } from "#vantrel-sdk/core/values.ts";
import { VANTREL_SDK_VERSION } from "#vantrel-sdk/operations/vocabulary.ts";
import { isSignInMissing, NotAuthorized, platformFailure } from "./failures.ts";
import type { BundleInstalled, InstallStatus } from "./records.ts";
import { writeActiveEdition } from "./sign-in/active-edition.ts";
import type { VantrelSignIn } from "./sign-in/sign-in.ts";
import { createUserNames } from "./sign-in/signed-in-user.ts";

type RouteContext = Pick<
  PluginRouteContext<unknown>,
  "bundleInstalled" | "orvekDir" | "warn" | "hooks" | "models"
>;

/** How the platform's pages learn of the sign-in, change it, and reach the platform. */
export function vantrelRoutes(
  { bundleInstalled, orvekDir, warn, hooks, models }: RouteContext,
  signIn: VantrelSignIn,
): PluginRouteApp {
  const nameOf = createUserNames();

  /** What the user has done stands, whatever the service can't do beside. */
  async function attempt(name: string, work: () => unknown): Promise<void> {
    // The call stands inside the `try` and is awaited, so a synchronous throw and a rejected
    // promise both end as a warning. That is why callers may drop the promise with `void`.
    try {
      await work();
    } catch (error) {
      warn(`[vantrel] ${name} failed`, { code: codeOf(error), message: messageOf(error) });
    }
  }

  /** Another program of the platform's may have signed in or out. */
  async function stored() {
    const found = await signIn.stored();
    // Credentials that no longer serve count as nobody here: with a cloud sign-in whose two tokens
    // have both expired, `authorized` is false and the file is removed, though the status still
    // names the edition.
    await attempt("active edition", () =>
      writeActiveEdition(orvekDir, found.authorized ? found.credentials?.edition : undefined),
    );
    // An expired sign-in keeps its models; only one that is gone loses them. The length check
    // spares each status request a purge of an empty list.
    if (!found.credentials && models.read().services.length > 0) await attempt("models", models.purge);
    return found;
  }

  // Sign-out waits for this listener, and so does the next announcement, so slow work that is
  // awaited here delays the answer to the page. The edition file is brought up to date before the
  // hooks run.
  const stopFollowing = signIn.onChange(async (isIn) => {
    await stored();
    if (isIn) {
      await attempt("onAuthorized hook", hooks.onAuthorized);
      // Nobody waits for all servings of all workspaces.
      void attempt("models", models.refreshForNewUser);
    } else {
      await attempt("onAuthObserved hook", () => hooks.onAuthObserved(false));
      await attempt("models", models.purge);
    }
  });
  void attempt("active edition", stored);

  const app = new Hono()
    .get("/install/status", async (c) => {
      const { credentials, authorized } = await stored();
      const status: InstallStatus = {
        sdkVersion: VANTREL_SDK_VERSION,
        backendBaseUrl: credentials?.backend_base_url ?? process.env.VANTREL_BACKEND_BASE_URL ?? "",
        edition: credentials?.edition ?? null,
        authorized,
        username: authorized && credentials ? await nameOf(credentials) : null,
        bundleInstalled: await bundleInstalled(),
      };
      await attempt("onAuthObserved hook", () => hooks.onAuthObserved(authorized));
      return c.json(status);
    })
    .post("/auth/start", async (c) => {
      // The body is checked before `start` is called, so a bad address leaves a sign-in that is
      // under way untouched; `start` would replace it.
      const begun = await signIn.start(await readBackendBaseUrl(c));
      const resolution = signIn.editionResolution();
      if (resolution?.source === "private_fallback") warn("[vantrel] edition 探测回落", resolution);
      return c.json(begun);
    })
    .get("/auth/status", async (c) => c.json(await signIn.poll(c.req.query("flowId") ?? "")))
    .post("/auth/logout", async (c) => {
      // By the time this resolves the listener above has finished, so the hook and the purge have
      // been attempted before the page hears of it.
      await signIn.logout();
      return c.json({ ok: true });
    })
    .post("/bundle/install", async (c) => {
      const { ok, skipped } = await hooks.installBundle();
      if (!ok) throw new ServiceFailure(502, "技能安装失败", { code: "BUNDLE_INSTALL_FAILED" });
      return c.json({ ok, skipped } satisfies BundleInstalled);
    })
    .get("/models", async (c) => {
      const snapshot = models.read();
      // A snapshot with an error doesn't count as new, so reading the list doesn't repeat a failed
      // fetch. The answer is the snapshot taken before the refresh; its result shows in a later
      // request.
      const isNew = !snapshot.fetchedAt && !snapshot.lastError;
      // The user has signed in with another program.
      if (isNew && (await signIn.stored()).authorized) void attempt("models", models.refresh);
      return c.json(snapshot);
    })
    .post("/models/refresh", async (c) => c.json(await models.refresh()))
    .put("/models/:serviceId/enabled", async (c) => {
      // A missing body, broken JSON and a plain `null` all leave `enabled` undefined and end in
      // the 400. The test is for the type, because `false` is a valid value.
      const { enabled } = Object(await c.req.json().catch(() => ({})));
      if (typeof enabled === "boolean")
        return c.json(await models.setEnabled(c.req.param("serviceId"), enabled));
      throw new ServiceFailure(400, "enabled 必须是布尔值", { code: "INVALID_PARAMETER" });
    })
    .all("/proxy/*", async (c) => {
      const { passToPlatform } = await import("./proxy.ts");
      await passToPlatform(c.req.raw, (c.env as HttpBindings).outgoing);
      // Tells the Node adapter that the response was written to `outgoing` directly. The body may
      // still be streaming at this point.
      return RESPONSE_ALREADY_SENT;
    })
    .onError((error, c) => {
      if (error instanceof ServiceFailure) throw error;
      // A cause that `isSignInMissing` recognises gets its 401 without a warning; other causes are
      // logged as well.
      if (error instanceof NotAuthorized) {
        if (!isSignInMissing(error.cause))
          warn("[vantrel] 凭据刷新失败", { message: messageOf(error.cause) });
        return c.json({ code: "UNAUTHORIZED", error: error.message }, 401);
      }
      const { name, message } = error;
      warn("[vantrel] sdk call failed", { name, code: codeOf(error), message });
      throw platformFailure(error);
    });
  return { app, dispose: stopFollowing };
}

async function readBackendBaseUrl(c: Context): Promise<string> {
  const { backendBaseUrl } = Object(await c.req.json().catch(() => ({})));
  if (isHttpAddress(backendBaseUrl)) return backendBaseUrl;
  throw new ServiceFailure(400, "后端地址必须是合法的 http(s) URL", { code: "INVALID_URL" });
}
