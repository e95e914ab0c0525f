/*
 * Checks that JSON inside an error gives way to the message it holds, while braces that hold no
 * JSON stay as they are.
 */
import { expect, test } from "vitest";
import { providerWords } from "#agent/view/transcript/provider-words.ts";

test.each([
  ['Overloaded. (529 {"type":"error","error":{"message":"Overloaded."}})', "Overloaded. (529)"],
  ['{"error":{"message":"No such model.","code":null}}', "No such model."],
  ['API Error: 401 {"error":"bad key"}', "API Error: 401 bad key"],
  ["The folder {x} no longer exists.", "The folder {x} no longer exists."],
])("%s", (error, words) => expect(providerWords(error)).toBe(words));
