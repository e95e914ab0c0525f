/*
 * Picks a logo for a model provider from its name and address. detectModelVendor turns the two
 * into a vendor, the vendor selects an imported image, and the image decides whether the tile is
 * inverted on a dark page. A vendor without an image ends in a neutral chip icon.
 */
import anthropic from "@lobehub/icons-static-svg/icons/anthropic.svg";
import aws from "@lobehub/icons-static-svg/icons/aws-color.svg";
import bailian from "@lobehub/icons-static-svg/icons/bailian-color.svg";
import deepseek from "@lobehub/icons-static-svg/icons/deepseek-color.svg";
import google from "@lobehub/icons-static-svg/icons/gemini-color.svg";
import kimi from "@lobehub/icons-static-svg/icons/kimi.svg";
import minimax from "@lobehub/icons-static-svg/icons/minimax-color.svg";
import ollama from "@lobehub/icons-static-svg/icons/ollama.svg";
import openai from "@lobehub/icons-static-svg/icons/openai.svg";
import opencode from "@lobehub/icons-static-svg/icons/opencode.svg";
import openrouter from "@lobehub/icons-static-svg/icons/openrouter.svg";
import volcengine from "@lobehub/icons-static-svg/icons/volcengine-color.svg";
import xai from "@lobehub/icons-static-svg/icons/xai.svg";
import xiaomi from "@lobehub/icons-static-svg/icons/xiaomimimo.svg";
import zhipu from "@lobehub/icons-static-svg/icons/zhipu-color.svg";
import { Cpu } from "lucide-react";
import { IconTile } from "#ui/card.tsx";
import { classNames } from "#ui/class-names.ts";
import { detectModelVendor, type ModelVendor } from "./model-vendors.ts";

/**
 * Partial, because a vendor may lack a logo; ProviderIcon then falls back to the chip. Two vendors
 * can share an image, as `bedrock` does with `aws`.
 */
const PROVIDER_ICONS: Partial<Record<ModelVendor, string>> = {
  anthropic,
  aws,
  bailian,
  bedrock: aws,
  deepseek,
  google,
  kimi,
  minimax,
  ollama,
  openai,
  opencode,
  openrouter,
  volcengine,
  xai,
  "xiaomi-mimo": xiaomi,
  zhipu,
};
/** Drawn in black, which a dark page would swallow. */
const BLACK = [anthropic, kimi, ollama, openai, opencode, openrouter, xai, xiaomi];

/** The logo of whoever offers the models, as far as name and address tell. */
export function ProviderIcon({ name, baseUrl }: { name: string; baseUrl: string }) {
  const vendor = detectModelVendor(name, baseUrl);
  // "default" stands for no recognised vendor and is sorted out before the lookup.
  const logo = vendor === "default" ? undefined : PROVIDER_ICONS[vendor];
  if (!logo) return <IconTile icon={Cpu} className="text-muted-foreground" />;
  // Inversion goes by image, not by vendor: a new logo drawn in black has to be added to BLACK as
  // well as to PROVIDER_ICONS.
  return (
    <IconTile
      icon={Cpu}
      src={logo}
      className={classNames("p-[7px]", BLACK.includes(logo) && "dark:*:invert")}
    />
  );
}
