/*
 * Draws an agent's reasoning as a block that starts collapsed, asks to be expanded while text
 * streams in, and can't be toggled as long as that text is empty or only whitespace.
 */
import { Brain } from "lucide-react";
import { useTranslation } from "react-i18next";
import { ChatMarkdown } from "./chat-markdown.tsx";
import { CollapsibleBlock } from "./collapsible-block.tsx";

export function ThinkingBlock({ text, streaming }: { text: string; streaming: boolean }) {
  const { t } = useTranslation("agent");
  return (
    <CollapsibleBlock
      icon={Brain}
      label={<span className="truncate">{t(streaming ? "chat.thinking" : "chat.thoughtProcess")}</span>}
      streaming={streaming}
      expandWhileStreaming
      isCollapsed
      collapsible={text.trim() !== ""}
    >
      <ChatMarkdown text={text} size="compact" className="text-muted-foreground" incremental />
    </CollapsibleBlock>
  );
}
