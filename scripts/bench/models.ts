import { setTimeout as wait } from "node:timers/promises";
import type { ModelProvider } from "#service-api/models.ts";
import { startProgram } from "../../test/e2e/program.ts";
import { settingsFor, startModel } from "../../test/stand-ins/model.ts";
import { type Figure, median } from "./figure.ts";
import { watchWork, workSeconds } from "./page-work.ts";

const ROUNDS = 5;
const LIMIT_MS = 100;
/** Long enough for everything that a click or a key sets off. */
const SETTLING_MS = 600;
const PROVIDERS = 20;
const MODELS_EACH = 10;
const LISTED_MODELS = 400;

/** How much the window computes for a user with many providers, and for one provider with many models. */
export async function models(): Promise<Figure[]> {
  const listed = Array.from({ length: LISTED_MODELS }, (_, at) => `vendor-${at % 20}/model-${at}`);
  const model = await startModel({ models: listed });
  const settings = settingsFor(model.url);
  const { practice } = settings.providers as { practice: ModelProvider };
  // Starts at 1 because the provider called practice stays, so 19 are added to it.
  for (let at = 1; at < PROVIDERS; at++) {
    const id = `provider-${at}`;
    // Provider 3, for example, gets models 30 to 39; provider 19 ends at 199, well within the 400
    // listed.
    const own = listed.slice(at * MODELS_EACH, (at + 1) * MODELS_EACH);
    settings.providers[id] = { ...practice, id, name: `Provider ${at}`, models: own, sortIndex: at };
    settings.enabled.push(id);
  }
  const program = await startProgram({ models: settings });
  const { page } = program;
  try {
    const session = await watchWork(page);
    const button = (name: string) => page.getByRole("button", { name, exact: true });
    // The first pause lets earlier work finish before the counter is read; the second takes in
    // what the action sets off later. The counter grows only with work, so the pauses themselves
    // add nothing.
    const work = async (act: () => Promise<void>) => {
      await wait(SETTLING_MS);
      const before = await workSeconds(session);
      await act();
      await wait(SETTLING_MS);
      return ((await workSeconds(session)) - before) * 1000;
    };
    const opened: number[] = [];
    const unfolded: number[] = [];
    const typed: number[] = [];
    await button("Settings").click();
    for (let round = 0; round < ROUNDS; round++) {
      // Leaves the models page, so that the next click has to open it again.
      await button("General").click();
      opened.push(await work(() => button("Model Config").click()));
      await button("Edit").first().click();
      const field = page.getByLabel("Models").first();
      // The first time the provider is asked for its list.
      await field.click();
      // The sixth option shows that the list has arrived. Escape then closes it, and the measured
      // click opens a list that was already asked for.
      await page.getByRole("option").nth(5).waitFor();
      await page.keyboard.press("Escape");
      unfolded.push(await work(() => field.click()));
      typed.push(await work(() => page.keyboard.press("7")));
      await page.keyboard.press("Escape");
      await button("Cancel").click();
    }
    const figure = (what: string, values: number[]): Figure => ({
      what,
      measured: median(values),
      limit: LIMIT_MS,
      unit: "ms of work",
    });
    return [
      figure(`The models page with ${PROVIDERS} providers opens`, opened),
      figure(`A list of ${LISTED_MODELS} models opens`, unfolded),
      figure("It takes a letter", typed),
    ];
  } finally {
    await program.end();
    await model.close();
  }
}
