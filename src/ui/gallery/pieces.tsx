/*
 * Shows the small display parts of the kit, from badges and progress to tooltips and text sizes.
 * `Pieces` has no state and takes no props; lists built once at module level supply the repeated
 * samples, and the rest is written out in place.
 */
import { Avatar } from "../avatar.tsx";
import { Badge, CountBadge } from "../badge.tsx";
import { Button } from "../button.tsx";
import { Card } from "../card.tsx";
import { Disclosure, DisclosurePanel, DisclosureTrigger } from "../disclosure.tsx";
import { KeyHint } from "../key-hint.tsx";
import { ProgressBar } from "../progress-bar.tsx";
import { ProgressRing } from "../progress-ring.tsx";
import { SkeletonRows } from "../skeleton.tsx";
import { Spinner } from "../spinner.tsx";
import { StatusDot } from "../status-dot.tsx";
import { TEXT_TONES, type Tone } from "../tone.ts";
import { Tooltip } from "../tooltip.tsx";
import { TruncatedText } from "../truncated-text.tsx";
import { Sample } from "./sample.tsx";

/**
 * Taken from the keys of the tone table, so a tone added there shows up in both the badge row and
 * the dot row without a change here. `Object.keys` returns plain strings, hence the cast.
 */
const TONES = Object.keys(TEXT_TONES) as Tone[];
/**
 * The same five names as the colour select in gallery.tsx, but typed as plain strings. The
 * compiler will not notice when the two lists drift apart, so edit them together.
 */
const THEMES = ["neutral", "green", "yellow", "blue", "purple"];
/**
 * Forty lines, from "parameter_1: text, required" to "parameter_40: text, required", to fill the
 * long tooltip. The line breaks survive because the tooltip's span uses `whitespace-pre-line`;
 * without it they would collapse into spaces.
 */
const SCHEMA = Array.from({ length: 40 }, (_, index) => `parameter_${index + 1}: text, required`).join("\n");

/**
 * The disclosure gets no open state from here, so there is nothing to wire up when it is moved or
 * copied.
 */
export function Pieces() {
  // The two progress parts use different scales: the bar takes a percentage, 42, while the rings
  // take a fraction, so 0.78 stands for 78 percent. Ring tones are passed by hand and do not
  // follow from the fraction here. In the last sample each span carries its own
  // `data-color-theme`, which lets five themes stand side by side whatever the page uses. The
  // avatar named " " covers a name with nothing but a space.
  return (
    <>
      <Sample title="Badges, dots, progress">
        <div className="flex flex-wrap items-center gap-2">
          {TONES.map((tone) => (
            <Badge key={tone} tone={tone}>
              {tone}
            </Badge>
          ))}
          <Badge outline>200K</Badge>
          <CountBadge count={3} />
          <KeyHint keys={["⌘", "K"]} />
        </div>
        <div className="flex items-center gap-3">
          {TONES.map((tone) => (
            <StatusDot key={tone} tone={tone} label={tone} />
          ))}
          <Spinner />
          <span className="text-muted-foreground">Connecting...</span>
          <span className="shimmer">Thinking...</span>
          <Avatar name="Uma" />
          <Avatar name=" " />
        </div>
        <ProgressBar label="Download" percent={42} />
        <div className="flex gap-4">
          <ProgressRing fraction={0.3} />
          <ProgressRing fraction={0.78} tone="warning" />
          <ProgressRing fraction={0.92} tone="high" />
          <ProgressRing fraction={0.97} tone="destructive" />
          <ProgressRing fraction={0} tone="muted" />
        </div>
      </Sample>
      <Sample title="Loading rows">
        <SkeletonRows count={3} />
      </Sample>
      <Sample title="Disclosure">
        <Disclosure>
          <DisclosureTrigger chevron className="rounded-xs font-medium">
            More settings
          </DisclosureTrigger>
          <DisclosurePanel className="pt-2 text-muted-foreground">
            Message scope, reply behavior, and access control.
          </DisclosurePanel>
        </Disclosure>
      </Sample>
      <Sample title="Tooltips and cut texts">
        <div className="flex items-center gap-4">
          <Tooltip content="Set as default model">
            <Button size="sm">Short</Button>
          </Tooltip>
          <Tooltip content={<span className="whitespace-pre-line">{SCHEMA}</span>} side="left">
            <Button size="sm">Long</Button>
          </Tooltip>
          <TruncatedText className="w-24">Bleaching forecast from buoy data</TruncatedText>
          <TruncatedText className="w-24">Short</TruncatedText>
        </div>
      </Sample>
      <Sample title="Text, 中文">
        <p className="text-lg leading-[25px]">
          浮标 M3 的读数比 M2 低 <strong>1.9 °C</strong>，原因是两者的安装深度不同。现已按重叠日期对齐，见{" "}
          <code className="rounded-[4px] bg-tint/6 px-1 py-0.5 font-mono text-[0.86em]">handover.py</code>。
        </p>
      </Sample>
      <Sample title="Text sizes">
        <Card className="flex flex-col gap-1 p-3">
          <span className="font-semibold text-3xl tracking-[-0.024em]">Welcome 欢迎 28</span>
          <span className="font-semibold text-2xl tracking-[-0.014em]">Page title 页面 20</span>
          <span className="font-semibold text-xl">Heading 标题 17</span>
          <span className="text-lg">Answer 回答 15</span>
          <span className="text-base">Composer 输入 14</span>
          <span className="text-sm">Interface 界面 13</span>
          <span className="text-xs">Meta 说明 12</span>
          <span className="text-2xs">Badge 标签 11</span>
        </Card>
      </Sample>
      <Sample title="Colour themes">
        <div className="flex flex-wrap items-center gap-3">
          {THEMES.map((theme) => (
            <span key={theme} data-color-theme={theme} className="flex items-center gap-1.5">
              <Button variant="primary" size="sm">
                {theme}
              </Button>
              <StatusDot tone="brand" />
            </span>
          ))}
        </div>
      </Sample>
    </>
  );
}
