import { codeOf, messageOf } from "../core/errors.ts";

export type SideFailure = readonly [operation: string, error: unknown];

type Answers<Queries> = {
  [Name in keyof Queries]?: Queries[Name] extends (() => Promise<infer Answer>) | undefined ? Answer : never;
};

/**
 * What an inspection asks beside its main record, all at once: each may fail without the others. An absent query isn't
 * asked. Failures stand in the order of the queries.
 */
export async function askAside<Queries extends Record<string, (() => Promise<unknown>) | undefined>>(
  queries: Queries,
): Promise<{ answers: Answers<Queries>; failures: SideFailure[] }> {
  const asked = Object.entries(queries).flatMap(([name, query]) => (query ? [{ name, query }] : []));
  const outcomes = await Promise.allSettled(asked.map(async ({ query }) => query()));
  const answers: Record<string, unknown> = {};
  const failures: SideFailure[] = [];
  outcomes.forEach((outcome, index) => {
    const name = asked[index]?.name ?? "";
    if (outcome.status === "fulfilled") answers[name] = outcome.value;
    else failures.push([name, outcome.reason]);
  });
  return { answers: answers as Answers<Queries>, failures };
}

export function byMessage([operation, error]: SideFailure) {
  return { operation, message: messageOf(error) };
}

export function byCode([operation, error]: SideFailure) {
  const code = codeOf(error);
  return { operation, message: messageOf(error), ...(code !== undefined && { code }) };
}

export function byError([operation, error]: SideFailure) {
  return { operation, message: messageOf(error), error };
}

/** The messages by the name of the part that is missing. */
export function byPart(failures: readonly SideFailure[]): Record<string, string> {
  return Object.fromEntries(failures.map(([operation, error]) => [operation, messageOf(error)]));
}

export type Settled<T> = { status: "fulfilled"; value: T } | { status: "rejected"; reason: unknown };

/** Never fails by itself; the outcomes stand in the order of the items. */
export async function allSettledWithConcurrency<Item, T>(
  items: readonly Item[],
  limit: number,
  worker: (item: Item, index: number) => Promise<T>,
): Promise<Settled<T>[]> {
  const outcomes: Settled<T>[] = [];
  const rest = items.entries();
  const run = async () => {
    for (const [index, item] of rest) {
      try {
        outcomes[index] = { status: "fulfilled", value: await worker(item, index) };
      } catch (reason) {
        outcomes[index] = { status: "rejected", reason };
      }
    }
  };
  await Promise.all(Array.from({ length: Math.min(limit, items.length) }, run));
  return outcomes;
}
