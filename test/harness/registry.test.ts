/*
 * Checks how the registry finds, completes and starts agents, against real files in a scratch home
 * folder. Probing turns wanted ids into descriptors with a command, arguments and environment;
 * resolving adds strategies and default agents; the last tests build a session's environment and
 * metadata from such descriptors. One registry, one silent log and one home serve the whole run,
 * so files written by an earlier probe are still there for later tests.
 */
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, describe, expect, test, vi } from "vitest";
import { ALL_AGENT_HARNESSES, KNOWN_AGENT_IDS, parseAgentManifest } from "#harness/agents.ts";
import { CLAUDE_ENV_ALLOWLIST } from "#harness/claude-settings.ts";
import { createHarnessRegistry } from "#harness/registry.ts";
import type { AgentDescriptor, ProbeContext } from "#harness-contract/agents.ts";
import { home } from "../fixtures/scratch-home.ts";

const registry = createHarnessRegistry(ALL_AGENT_HARNESSES);
/**
 * The mocks are not cleared between tests, so assertions on them should look for a particular call
 * and not for a count.
 */
const quiet = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
const claudeSettings = join(home, ".orvek", "runtime", ".claude", "settings.json");
const record = (id: string, more: Partial<AgentDescriptor> = {}): AgentDescriptor => ({
  id,
  name: id,
  command: "/bin/true",
  args: [],
  env: {},
  ...more,
});
// Stubbed variables live in `process.env` and would otherwise leak into the next test's probe.
afterEach(() => vi.unstubAllEnvs());

// Text that is missing, is no JSON, is no array or names no known agent gives the full default
// list. Otherwise unknown names are dropped, while order and repeats are kept: `opencode` stays in
// twice.
test.each([
  [undefined, KNOWN_AGENT_IDS],
  ["{broken", KNOWN_AGENT_IDS],
  ['"codex"', KNOWN_AGENT_IDS],
  ['["unknown", 7]', KNOWN_AGENT_IDS],
  ['["opencode", "unknown", "codex", "opencode"]', ["opencode", "codex", "opencode"]],
])("the order file %j names the agents", (text, expected) => {
  expect(parseAgentManifest(text)).toEqual(expected);
});

describe("the agents that ship", () => {
  const context = (more: Partial<ProbeContext> = {}): ProbeContext => ({
    packaged: false,
    runtimeDepsDir: join(home, "runtime-deps"),
    requireBase: import.meta.url,
    scriptRuntime: { path: process.execPath, switchVariable: "RUN_AS_SCRIPT" },
    ...more,
  });

  test("are found through their packages, in the wanted order", () => {
    vi.stubEnv("KELVORA_VCR_REPLAY", process.execPath);
    const found = registry.probeBuiltinAgents(
      ["opencode", "kelvora", "claude-code", "codex", "gone", "pi"],
      context(),
    );
    // `gone` matches no agent and is skipped without an error; the others keep the order of the
    // request.
    expect(found.map(({ id }) => id)).toEqual(["opencode", "kelvora", "claude-code", "codex", "pi"]);
    // `acp` is a plain word on the command line; every other word must be a file on disk.
    const files = found.flatMap(({ command, args }) => [command, ...args]).filter((word) => word !== "acp");
    expect(files.filter((file) => !existsSync(file))).toEqual([]);
    // Index 1 is `kelvora` in the order asked for above, so changing that list moves this check to
    // another agent.
    expect(found[1]?.env).toMatchObject({ RUN_AS_SCRIPT: "1", CLAUDE_CODE_EXECUTABLE: process.execPath });
    // The others can answer a user who has set up no model.
    const needModel = registry.resolveBuiltinAgents(found, home, true).filter((agent) => agent.envStrategy);
    expect(needModel.map(({ id }) => id)).toEqual(["opencode", "claude-code", "pi"]);
  });

  // Nothing exists below the runtime folder, so a packaged probe can't fall back on the
  // development packages. Each agent reports one miss, and the adapter's path comes twice because
  // two agents need it.
  test("are left out of a package that lacks them, and the log names the first missing file", () => {
    const log = vi.fn();
    expect(registry.probeBuiltinAgents(KNOWN_AGENT_IDS, context({ packaged: true, log }))).toEqual([]);
    const at = (...names: string[]) => ["builtin.probe.miss", { path: join(home, "runtime-deps", ...names) }];
    const adapter = at("claude-agent-acp", "dist", "index.js");
    const pi = at("pi", "dist", "cli.js");
    expect(log.mock.calls).toEqual([adapter, at("codex-acp"), at("opencode"), adapter, pi]);
  });

  test("leave Claude Code a settings file with the allowed variables, for its owner only", () => {
    mkdirSync(join(home, ".claude"), { recursive: true });
    const own = { ANTHROPIC_MODEL: "own", ANTHROPIC_API_KEY: "own-key", HTTPS_PROXY: "secret" };
    writeFileSync(join(home, ".claude", "settings.json"), JSON.stringify({ env: own }));
    // A mode given on writing counts only when the file is created. Starting from an existing 0644
    // file therefore shows that the probe also tightens old permissions. The folder must be there
    // already, as nothing here makes it.
    writeFileSync(claudeSettings, "{}", { mode: 0o644 });
    // Removes whatever the developer's own environment holds, which would otherwise end up in the
    // written file.
    for (const name of CLAUDE_ENV_ALLOWLIST) vi.stubEnv(name, undefined);
    vi.stubEnv("ANTHROPIC_MODEL", "surroundings");
    // A value of blanks counts as not set, so this name is missing from both results below.
    vi.stubEnv("ANTHROPIC_BASE_URL", "  ");
    const written = (packaged: boolean) => {
      registry.probeBuiltinAgents(["claude-code"], context({ packaged }));
      return JSON.parse(readFileSync(claudeSettings, "utf8")).env;
    };
    // Unpackaged, the user's own settings are read too. The environment wins over them for the
    // model, the key comes through, and `HTTPS_PROXY` is dropped as it is not on the list.
    expect(written(false)).toEqual({ ANTHROPIC_API_KEY: "own-key", ANTHROPIC_MODEL: "surroundings" });
    // Packaged, the user's file is left out. The key from the previous call is gone as well, so
    // the file is replaced and not merged.
    expect(written(true)).toEqual({ ANTHROPIC_MODEL: "surroundings" });
    expect(statSync(claudeSettings).mode & 0o777).toBe(0o600);
  });
});

test("stored records are completed and stand behind the defaults", () => {
  const stored = [record("opencode"), record("claude-code", { appendSystemPrompt: "" }), record("own")];
  const resolve = (suppressDefaults: boolean, records = stored) =>
    registry.resolveBuiltinAgents(records, join(home, "data"), suppressDefaults, quiet);

  // With defaults suppressed nothing is added to the list. The `opencode` record gains its
  // strategy, while the `claude-code` record, which carries a prompt field, stays as stored.
  expect(resolve(true)).toEqual([{ ...stored[0], envStrategy: "opencode-config" }, stored[1], stored[2]]);
  // Missing defaults are put in front, so a user's own agent comes last.
  expect(resolve(false, [record("own")]).map(({ id }) => id)).toEqual([
    "claude-code",
    "opencode",
    "pi",
    "own",
  ]);
});

test("an unknown strategy falls back to the usual one, and says so", () => {
  const agent = record("own", { envStrategy: "strange", env: { A: "1" } });
  // With no provider enabled, the agent's own `env` is all that remains.
  expect(registry.buildEnv(agent, { enabled: [], providers: {} }, { orvekDir: home }, quiet)).toEqual({
    A: "1",
  });
  expect(quiet.warn).toHaveBeenCalledWith(
    { agent: "own", envStrategy: "strange" },
    "[harness] unknown envStrategy; using default",
  );
});

// Without anything to pass on, `_meta` is undefined and not an empty object. Every row hands over
// the plugin folder `/p`, but it shows up only for the id `claude-code`, together with the allowed
// tools.
test.each<[Partial<AgentDescriptor>, string | undefined, unknown]>([
  [{}, undefined, undefined],
  [{ appendSystemPrompt: "Hi" }, undefined, { systemPrompt: { append: "Hi" } }],
  [
    { tools: ["Read"] },
    "/s.json",
    { claudeCode: { options: { tools: ["Read"], extraArgs: { settings: "/s.json" } } } },
  ],
  [
    { id: "claude-code" },
    undefined,
    {
      claudeCode: {
        options: {
          allowedTools: expect.arrayContaining(["mcp__orvek-question"]),
          plugins: [{ type: "local", path: "/p" }],
        },
      },
    },
  ],
])("a session of %j is opened with its metadata", (more, settingsPath, expected) => {
  expect(registry.buildSessionMeta(record("own", more), settingsPath, ["/p"])._meta).toEqual(expected);
});
