/** Names a session after its first prompt, by way of the small model. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { type ExtensionAPI, type ExtensionContext, parseSkillBlock } from "@earendil-works/pi-coding-agent";

const MODEL_FILE = join("extensions", "auto-session-name.json");
const INSTRUCTION =
  "Write a title for the conversation that begins with the user's message: three to seven words in the language of the message, without quotation marks or a full stop. Answer with the title alone.";
const READ_PROMPT_LENGTH = 2000;
const LONGEST_NAME = 80;
const NAMING_LIMIT_MS = 30_000;

export default function autoSessionName(pi: ExtensionAPI): void {
  pi.on("before_agent_start", (event, context) => {
    if (event.messageType !== "user" || pi.getSessionName()) return undefined;
    // The answer to the user doesn't wait for it, and a session without a name is none the worse.
    nameFor(event.prompt, context)
      .then((name) => name && pi.setSessionName(name))
      .catch((error) => console.error("The session got no name:", error));
    return undefined;
  });
}

async function nameFor(prompt: string, { modelRegistry }: ExtensionContext): Promise<string | undefined> {
  const small = readSmallModel();
  const model = small && modelRegistry.find(small.provider, small.model);
  if (!model) return undefined;
  const message = {
    role: "user" as const,
    content: asTyped(prompt).slice(0, READ_PROMPT_LENGTH),
    timestamp: Date.now(),
  };
  const answer = await modelRegistry
    .streamSimple(
      model,
      { systemPrompt: INSTRUCTION, messages: [message] },
      { signal: AbortSignal.timeout(NAMING_LIMIT_MS) },
    )
    .result();
  if (answer.errorMessage) throw new Error(answer.errorMessage);
  const text = answer.content.map((block) => (block.type === "text" ? block.text : "")).join("");
  return text.trim().split("\n")[0]?.slice(0, LONGEST_NAME);
}

/** Pi has put the skill's whole text where the user wrote its command. */
function asTyped(prompt: string): string {
  const skill = parseSkillBlock(prompt);
  return skill ? `/${skill.name} ${skill.userMessage ?? ""}` : prompt;
}

function readSmallModel(): { provider: string; model: string } | undefined {
  try {
    return JSON.parse(readFileSync(join(process.env.PI_CODING_AGENT_DIR ?? "", MODEL_FILE), "utf8"));
  } catch {
    // It is only there when a model is set up.
    return undefined;
  }
}
