import { givenShippedAgents, testModelMenu, testReportsOfEdits, testWorkWithUser } from "./shipped-agents.ts";

const given = givenShippedAgents();
testWorkWithUser(given, "opencode");
testModelMenu(given, "opencode");
testReportsOfEdits(given, "opencode");
