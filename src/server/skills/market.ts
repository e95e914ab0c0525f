import { createHash } from "node:crypto";
import { createWriteStream } from "node:fs";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { z } from "zod";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { MarketSkill, SkillMarket } from "#service-api/skills.ts";
import { describeError } from "../process/log.ts";

/**
 * The market is one JSON document at the address that the build names: an offer as the pages show it, where each skill also
 * says under `package` where its zip file lies (from that document on) and what its SHA-256 digest is.
 */
const webAddress = z.string().refine((url) => /^https?:$/.test(URL.parse(url)?.protocol ?? ""));
const inBothLanguages = { en: z.string(), zh: z.string() };
const offeredSkill = z.object({
  id: z.string().min(1),
  name: z.string(),
  version: z.string(),
  description: z.object(inBothLanguages),
  tags: z.array(z.string()).default([]),
  source: z.object({ author: z.string().exactOptional(), from: z.string(), url: webAddress }),
  package: z.object({ url: z.string(), sha256: z.string().regex(/^[0-9a-f]{64}$/) }),
});
type OfferedSkill = z.infer<typeof offeredSkill>;
const offer = z.object({
  skills: z.array(z.unknown()),
  tags: z.array(z.object({ id: z.string(), ...inBothLanguages })).default([]),
});

export type Market = ReturnType<typeof createMarket>;

const LIST_LIMIT_MS = 15_000;
const PACKAGE_LIMIT_MS = 120_000;

/** Where more skills can be had. Without an address there is nothing to be had. */
export function createMarket(address: string | undefined) {
  async function read(): Promise<{ skills: OfferedSkill[]; tags: SkillMarket["tags"] }> {
    if (!address) return { skills: [], tags: [] };
    const { skills, tags } = await get(address, LIST_LIMIT_MS, async (answer) =>
      offer.parse(await answer.json()),
    );
    // One that can't be read doesn't take the others with it.
    return { skills: skills.flatMap((skill) => offeredSkill.safeParse(skill).data ?? []), tags };
  }

  return {
    async list(isInstalled: (id: string) => boolean): Promise<SkillMarket> {
      const { skills, tags } = await read();
      const shown = skills.map(
        ({ package: _, ...skill }): MarketSkill => ({ ...skill, isInstalled: isInstalled(skill.id) }),
      );
      return { skills: shown, tags };
    },

    /** Writes the skill's package to the path. */
    async download(id: string, path: string, limitBytes: number): Promise<void> {
      const skill = (await read()).skills.find((one) => one.id === id);
      if (!skill)
        throw new ServiceFailure(404, "The market no longer has this skill.", {
          code: "skill_not_in_market",
        });
      const digest = createHash("sha256");
      await get(new URL(skill.package.url, address).href, PACKAGE_LIMIT_MS, async ({ body }) => {
        let bytes = 0;
        await pipeline(
          Readable.fromWeb(body as never),
          async function* (chunks: AsyncIterable<Buffer>) {
            for await (const chunk of chunks) {
              bytes += chunk.length;
              if (bytes > limitBytes) throw new Error("The package is too large.");
              digest.update(chunk);
              yield chunk;
            }
          },
          createWriteStream(path),
        );
      });
      if (digest.digest("hex") !== skill.package.sha256)
        throw new ServiceFailure(502, "The package isn't the one that the market has offered.", {
          code: "skill_package_changed",
        });
    },
  };
}

/** The limit holds for the whole answer. */
async function get<T>(url: string, limitMs: number, take: (answer: Response) => Promise<T>): Promise<T> {
  try {
    const answer = await fetch(url, { signal: AbortSignal.timeout(limitMs) });
    if (!answer.ok || !answer.body) throw new Error(`It answered ${answer.status}.`);
    return await take(answer);
  } catch (cause) {
    const words = cause instanceof z.ZodError ? "It has no list of skills." : describeError(cause);
    throw new ServiceFailure(502, `The skill market could not be used: ${words}`, {
      code: "skill_market_failed",
      values: { words },
      cause,
    });
  }
}
