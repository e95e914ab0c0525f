/** Lets Pi's tools run, asks the user or refuses, as the rules in the configuration folder say. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { ExtensionAPI } from "@earendil-works/pi-coding-agent";
import { tell } from "../../pi-talk.ts";
import { decide, type PermissionRules } from "./decide.ts";

const RULES_FILE = join("extensions", "pi-permission-system", "config.json");

export default function permissionRules(pi: ExtensionAPI): void {
  const rules = readRules();

  pi.on("tool_call", async ({ toolName, toolCallId, input }, { cwd, sessionManager }) => {
    const { action, scope } = decide(rules, { toolName, input, cwd });
    if (action === "allow") return undefined;
    if (action === "deny") return { block: true, reason: "The user's rules keep this file closed." };
    // Nobody listens when Pi runs by itself, and then nobody has said yes.
    let isAllowed = Promise.resolve(false);
    tell(pi.events, "permission", {
      sessionId: sessionManager.getSessionId(),
      toolCallId,
      scope,
      answer: (answer) => {
        isAllowed = answer;
      },
    });
    return (await isAllowed) ? undefined : { block: true, reason: "The user did not allow this." };
  });
}

/** Without rules everything is asked. */
function readRules(): PermissionRules {
  const path = join(process.env.PI_CODING_AGENT_DIR ?? "", RULES_FILE);
  try {
    return JSON.parse(readFileSync(path, "utf8")).permission;
  } catch (error) {
    console.error(`The permission rules in ${path} can't be read, so every tool will be asked about.`, error);
    return { "*": "ask" };
  }
}
