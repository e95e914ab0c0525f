import { Square } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Button } from "#ui/button.tsx";

/** The composer's own is away while its place is taken by a question. */
export function StopButton({ onStop }: { onStop(): void }) {
  const { t } = useTranslation("agent");
  return (
    <Button
      variant="ghost"
      icon={<Square className="size-2.5 fill-current" />}
      className="-ml-2 mr-auto text-muted-foreground"
      onClick={onStop}
    >
      {t("chat.stop")}
    </Button>
  );
}
