import { z } from "zod";
import { compactRecord } from "#vantrel-sdk/calls/body.ts";
import { type Fields, optional, text, texts, trimmedText } from "../fields.ts";

/** A record that goes to the platform as the agent gave it, but for the spelling of its keys. */
export function wireRecord(fields: Fields) {
  return z
    .object(fields)
    .transform((record) =>
      compactRecord(
        Object.fromEntries(Object.entries(record).map(([name, value]) => [pascalCase(name), value])),
      ),
    );
}

export function wireRecords(fields: Fields) {
  return z.array(wireRecord(fields));
}

export const runtimeAttributes = wireRecords({ key: trimmedText, values: texts });
export const datasetInfo = wireRecords(optional({ dataset_id: text, version_id: text, path: text }));

function pascalCase(name: string): string {
  return name.replace(/(?:^|_)(.)/g, (_, letter: string) => letter.toUpperCase());
}
