import { errorText, type LogFields } from "./bounded-fields.ts";

export type TimingSink = (event: string, fields: LogFields) => void;

/** Runs a step of the start and tells when it began, how long it took, and how it failed. */
export async function timeStartupPhase<T>(
  sink: TimingSink,
  name: string,
  run: () => T | Promise<T>,
  fields: LogFields = {},
): Promise<T> {
  const tell = safeTimingSink(sink);
  const start = performance.now();
  tell(`${name}.start`, fields);
  try {
    const result = await run();
    tell(`${name}.done`, { ...fields, durationMs: performance.now() - start });
    return result;
  } catch (error) {
    tell(`${name}.failed`, { ...fields, durationMs: performance.now() - start, error: errorText(error) });
    throw error;
  }
}

/** Telling of a step never changes how it ends. */
function safeTimingSink(sink: TimingSink): TimingSink {
  return (event, fields) => {
    try {
      sink(event, fields);
    } catch {
      // There is nowhere left to tell it.
    }
  };
}
