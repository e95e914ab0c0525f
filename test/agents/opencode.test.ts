import { givenShippedAgents, testReportsOfEdits, testWorkWithUser } from "./shipped-agents.ts";

const given = givenShippedAgents();
testWorkWithUser(given, "opencode");
testReportsOfEdits(given, "opencode");
