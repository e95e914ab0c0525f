/*
 * Links to a skill's source in a new tab, with the name of the source as its text, and sends no
 * referrer.
 */
import type { MarketSkill } from "#service-api/skills.ts";

/** Where its author keeps it. */
export function SourceLink({ url, from }: MarketSkill["source"]) {
  return (
    <a
      href={url}
      target="_blank"
      rel="noreferrer"
      className="underline underline-offset-2 hover:text-foreground"
    >
      {from}
    </a>
  );
}
