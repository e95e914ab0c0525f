/** What a colour says. Colour never speaks alone: a text, an icon or a tooltip goes with it. */
export type Tone = "muted" | "foreground" | "brand" | "info" | "success" | "warning" | "high" | "destructive";

export const TEXT_TONES: Record<Tone, string> = {
  muted: "text-muted-foreground",
  foreground: "text-foreground",
  brand: "text-brand",
  info: "text-info",
  success: "text-success",
  warning: "text-warning",
  high: "text-high",
  destructive: "text-destructive",
};
