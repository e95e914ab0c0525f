/*
 * Puts an account behind HTTP: its state is read with GET, its steps are taken with POST, and each
 * answers the resulting state as JSON.
 */
import { Hono } from "hono";
import type { Account } from "./account.ts";

export function accountRoutes(account: Account) {
  return new Hono()
    .get("/state", (c) => c.json(account.state()))
    .post("/login/start", async (c) => c.json(await account.startLogin()))
    .post("/login/cancel", async (c) => c.json(await account.cancelLogin()))
    .post("/logout", async (c) => c.json(await account.logOut()))
    .post("/retry", async (c) => c.json(await account.retry()));
}
