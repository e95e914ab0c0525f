import { MessagesSquare } from "lucide-react";

/** The chat platforms whose bots the program can be. */
export const CHANNEL_ADAPTERS = [
  { value: "feishu", label: "channel.feishuTitle", icon: MessagesSquare },
] as const;
