/*
 * Puts the shipped opencode agent through the shared tests of work, models, effort and edit
 * reports.
 */
import {
  givenShippedAgents,
  testEffort,
  testModelMenu,
  testReportsOfEdits,
  testWorkWithUser,
} from "./shipped-agents.ts";

const given = givenShippedAgents();
testWorkWithUser(given, "opencode");
testModelMenu(given, "opencode");
testEffort(given, "opencode", { high: 15_999, max: 31_999 });
testReportsOfEdits(given, "opencode");
