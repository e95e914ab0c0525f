import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { writeOwnedFile } from "#harness/owned-file.ts";
import { isVantrelEdition, type VantrelEdition } from "#vantrel-sdk/core/credentials.ts";

/** Tells which edition's skills agents get, also to whoever may not ask the platform. */
const fileIn = (orvekDir: string) => join(orvekDir, "plugin", ".vantrel-active.json");

export function readActiveEdition(orvekDir: string): VantrelEdition | undefined {
  try {
    const { edition } = Object(JSON.parse(readFileSync(fileIn(orvekDir), "utf8")));
    return isVantrelEdition(edition) ? edition : undefined;
  } catch {
    return undefined;
  }
}

/** Nothing means that nobody is signed in. */
export function writeActiveEdition(orvekDir: string, edition: VantrelEdition | undefined): void {
  if (edition === readActiveEdition(orvekDir)) return;
  if (edition) writeOwnedFile(fileIn(orvekDir), `${JSON.stringify({ edition }, null, 2)}\n`);
  else rmSync(fileIn(orvekDir), { force: true });
}

/** Users install the skills before they sign in, when nobody knows the edition yet; the sign-in then corrects it. */
export function editionOfSkills(orvekDir: string): VantrelEdition {
  return readActiveEdition(orvekDir) ?? "private";
}
