/*
 * Defines the "agent" texts for the state of the connection, in English and Chinese. Both
 * languages hold the same keys in the same nesting, so an entry added, renamed or removed in one
 * needs the same change in the other.
 */
import { defineLocaleBundle } from "#ui/locale-bundle.ts";

export const texts = defineLocaleBundle({
  ns: "agent",
  en: {
    chat: {
      reconnecting: "Connection lost, reconnecting…",
    },
    acp: {
      connectionFailed: "Connection failed",
      retry: "Retry",
      connecting: "Connecting...",
      connectFailedTitle: "Failed to connect",
      connectFailedDesc: "Could not connect. Please check that the model service is configured correctly.",
      configureModel: "Configure model service",
      connected: "Connected",
    },
  },
  cn: {
    chat: {
      reconnecting: "连接中断，正在重连…",
    },
    acp: {
      connectionFailed: "连接失败",
      retry: "重试",
      connecting: "正在连接...",
      connectFailedTitle: "连接失败",
      connectFailedDesc: "无法连接, 请检查模型服务是否已正确配置。",
      configureModel: "配置模型服务",
      connected: "已连接",
    },
  },
});
