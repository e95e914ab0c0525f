/** What the service itself says in chats. */
import type { FailureWords } from "#service-api/failures.ts";
import { failures } from "#service-client/texts.ts";
import type { ChatWords } from "./chat-platform.ts";

/**
 * The cast lets the options be looked up by any string, so a kind that isn't listed gives
 * undefined at run time.
 */
export const permissionWords = {
  open: { en: "May the agent do this?", zh: "是否允许智能体执行此操作？" },
  allowed: { en: "Allowed", zh: "已允许" },
  rejected: { en: "Rejected", zh: "已拒绝" },
  withdrawn: { en: "No longer needed", zh: "已无需处理" },
  options: {
    allow_once: { en: "Allow", zh: "允许" },
    allow_always: { en: "Always allow", zh: "始终允许" },
    reject_once: { en: "Reject", zh: "拒绝" },
    reject_always: { en: "Always reject", zh: "始终拒绝" },
  } as Record<string, ChatWords>,
};

export const questionWords = {
  open: { en: "The agent asks", zh: "智能体提问" },
  answered: { en: "Answered", zh: "已回答" },
  over: { en: "No longer open", zh: "问题已关闭" },
  orWrite: { en: "Or write an answer of your own.", zh: "也可以直接输入你的回答。" },
  write: { en: "Write your answer.", zh: "请直接输入你的回答。" },
  inProgram: { en: "Answer it in the program.", zh: "请在程序中回答。" },
};

/**
 * Checked with satisfies rather than annotated, so the notice names stay known to the compiler and
 * a misspelled one is an error.
 */
export const notices = {
  newConversation: {
    en: "Your next message begins a new conversation.",
    zh: "你的下一条消息将开始新的对话。",
  },
  stopped: { en: "The agent was stopped.", zh: "智能体已停止。" },
  textOnly: { en: "Only written messages can be read here.", zh: "这里只能读取文字消息。" },
  interrupted: {
    en: "The connection ended before this was answered. Send it again if you still need it.",
    zh: "连接在答复之前已中断。如仍需要，请重新发送。",
  },
  tooLate: { en: "This can no longer be answered here.", zh: "此处已无法再答复。" },
} satisfies Record<string, ChatWords>;

/** Only a window can ask whether a folder is trusted. */
const NOT_TRUSTED = "folder_not_trusted";
const notTrusted: ChatWords = {
  en: "The settings in this project can start programs. Open the conversation in the program and say there whether you trust it.",
  zh: "该项目中的设置可能会启动程序。请在程序中打开此对话，并确认是否信任该项目。",
};

/**
 * Puts a failure into both languages. Where a language has no text for the code, the plain error
 * message stands in, so both may read the same.
 */
export function failed({ error, code, values = {} }: FailureWords): ChatWords {
  // Comes before the lookup, so this wording wins over any shared text for the same code.
  if (code === NOT_TRUSTED) return notTrusted;
  const inLanguage = (texts: Record<string, unknown>) => {
    const text = code && texts[code];
    if (typeof text !== "string") return error;
    // With the values { agent: "Pi" }, "{{agent}} stopped" becomes "Pi stopped"; a gap without a
    // value becomes empty. Because a function supplies the replacement, dollar signs in a value
    // stay as they are.
    return text.replace(/\{\{(\w+)\}\}/g, (_gap, name) => String(values[name] ?? ""));
  };
  // The shared texts file Chinese under cn, while chats expect zh.
  return { en: inLanguage(failures.en), zh: inLanguage(failures.cn) };
}
