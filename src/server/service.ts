/*
 * Builds the service and runs it from start to end: it opens the stores, creates the parts that
 * decide, puts the last run's leftovers in order, and only then listens and starts background
 * work. The parts need each other in circles, which is solved by arrow functions that reach a
 * const declared further down; these must not be called while createParts is still running.
 * Requests go from the routes to the parts and on to the stores, and news reaches the windows
 * through the event hub. Closing takes things down in an order that keeps the stores usable until
 * last.
 */
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { HttpBindings } from "@hono/node-server";
import { Hono } from "hono";
import { ALL_AGENT_HARNESSES, DEFAULT_AGENT_IDS } from "#harness/agents.ts";
import { orvekPaths, resolveOrvekDir } from "#harness/data-folder.ts";
import { createHarnessRegistry } from "#harness/registry.ts";
import { placeSearchProgram } from "#harness/search-program.ts";
import type { AgentDescriptor } from "#harness-contract/agents.ts";
import type { BuiltinSettings } from "#harness-contract/builtin-settings.ts";
import { APP_ORIGINS } from "#service-api/origins.ts";
import { PLUGIN_CHANGED, PLUGIN_MODELS_CHANGED } from "#service-api/plugins.ts";
import { createLocalAccount } from "./account/account.ts";
import { accountRoutes } from "./account/routes.ts";
import { createAgentRecords } from "./agent-records/agent-records.ts";
import { agentRoutes } from "./agent-records/routes.ts";
import { createAgentRecordStore } from "./agent-records/store.ts";
import { type AgentEnvironment, environmentFingerprint } from "./agents/agent-environment.ts";
import { agentVariables } from "./agents/agent-variables.ts";
import { ProcessFamily } from "./agents/process-family.ts";
import { createAgentRunner } from "./agents/runner.ts";
import { createChannel } from "./channel/channel.ts";
import { channelRoutes } from "./channel/routes.ts";
import { createChannelStore } from "./channel/store.ts";
import { createConversations } from "./conversations/conversations.ts";
import { conversationRoutes } from "./conversations/routes.ts";
import { createConversationStore } from "./conversations/store.ts";
import { createCrons } from "./crons/crons.ts";
import { cronRoutes } from "./crons/routes.ts";
import { createCronStore } from "./crons/store.ts";
import { openDatabase } from "./database/database.ts";
import { lockFolder } from "./database/folder-lock.ts";
import { decide, isUndecided } from "./database/undecided.ts";
import { GlobalEventHub } from "./events/global-events.ts";
import { eventRoutes } from "./events/routes.ts";
import { createFileHistory } from "./file-history/file-history.ts";
import { fileHistoryRoutes } from "./file-history/routes.ts";
import { createFileHistoryStore } from "./file-history/store.ts";
import { createFolderTrust } from "./folder-trust/folder-trust.ts";
import { folderTrustRoutes } from "./folder-trust/routes.ts";
import { createFolderTrustStore } from "./folder-trust/store.ts";
import { createGit } from "./git/git.ts";
import { gitRoutes } from "./git/routes.ts";
import { answerFailures, answerUnknownPath } from "./http/failures.ts";
import { listen } from "./http/listener.ts";
import { guardOrigin } from "./http/origin-guard.ts";
import { createKeptSettings, type KeptSettings } from "./kept-settings/kept-settings.ts";
import { createSettingsCopy } from "./kept-settings/store.ts";
import { createSwitchStore } from "./kept-settings/switches.ts";
import { createModels } from "./models/models.ts";
import { withPluginProviders } from "./models/plugin-providers.ts";
import { modelRoutes } from "./models/routes.ts";
import { createModelStore } from "./models/store.ts";
import { hostedPlugins } from "./plugins/catalogue.ts";
import { createModelSnapshots } from "./plugins/model-snapshots.ts";
import { createPluginHost } from "./plugins/plugin-host.ts";
import { createPlugins } from "./plugins/plugins.ts";
import { createPluginPorts } from "./plugins/ports.ts";
import { pluginRoutes } from "./plugins/routes.ts";
import { createPluginStore } from "./plugins/store.ts";
import type { ServiceEnvironment } from "./process/environment.ts";
import type { Log } from "./process/log.ts";
import { createMarket } from "./skills/market.ts";
import { skillRoutes } from "./skills/routes.ts";
import { createSkills } from "./skills/skills.ts";
import { specialistRoutes } from "./specialists/routes.ts";
import { createSpecialists } from "./specialists/specialists.ts";
import { findTools } from "./tool-servers/check.ts";
import { toolServerRoutes } from "./tool-servers/routes.ts";
import { createToolServerStore } from "./tool-servers/store.ts";
import { createToolServers } from "./tool-servers/tool-servers.ts";
import { TranscriptSaver } from "./transcripts/saver.ts";
import { createTranscriptStore } from "./transcripts/store.ts";
import { LiveConversations } from "./turns/live-conversations.ts";
import { endBrokenTurns } from "./turns/repair.ts";
import { turnRoutes } from "./turns/routes.ts";
import { createTurnStore } from "./turns/store.ts";
import { subAgentRoutes } from "./turns/sub-agent-routes.ts";
import { uploadRoutes } from "./uploads/routes.ts";
import { createUploads } from "./uploads/uploads.ts";
import { workspaceRoutes } from "./workspaces/routes.ts";
import { createWorkspaceStore } from "./workspaces/store.ts";
import { createWorkspaces } from "./workspaces/workspaces.ts";

export interface ServiceOptions {
  settings: BuiltinSettings;
  environment: ServiceEnvironment;
  log: Log;
}

export interface Service {
  /**
   * The port that is really listened on, which differs from the environment's when that is 0.
   */
  port: number;
  /** The first start of this version has come up: it stays. */
  keepVersion(): void;
  /** Ends everything in order: what is running is marked as interrupted, and nothing that was said is lost. */
  close(): Promise<void>;
}

/**
 * The least time that the middle step of close takes, even if agents and channel end sooner.
 */
const LAST_WORDS_WAIT_MS = 200;

/** Nothing listens before all that the last run has left is in order. */
export async function startService({ settings, environment, log }: ServiceOptions): Promise<Service> {
  const { stores, keepVersion, close: closeStores } = await openStores(environment, log);
  // No agent starts before the pages can reach the service.
  const parts = createParts({
    settings,
    environment,
    stores,
    log,
    // The listener is assigned only further down. Parts may keep this function, but calling it
    // before listen has answered throws a ReferenceError.
    origin: () => `http://127.0.0.1:${listener.port}`,
  });
  const { runner, live, fileHistory, plugins, pluginHost, channel } = parts;
  // Awaited before the repair, so that processes left by the last run are dealt with before the
  // turns they may have worked on.
  await runner.endOrphans();
  const broken = endBrokenTurns({ ...stores, fileHistory, log });
  if (broken > 0) log.warn({ turns: broken }, "turns.repaired");
  // From here on requests come in and origin() can answer, so the routes and the repaired turns
  // have to be ready.
  const listener = await listen(serviceRoutes({ settings, environment, parts, log }), environment.port);
  // This and the refresh below are not awaited, as the service can answer without them. Each needs
  // its own catch, since Node ends a process on an unhandled rejection by default.
  fileHistory.removeOld().catch((error) => log.warn({ error }, "fileHistory.notTidied"));
  plugins.refreshAssets().catch((error) => log.warn({ error }, "plugins.assetsNotRefreshed"));
  pluginHost.startDaemons();
  channel.startWithService().catch((error) => log.warn({ error }, "channel.notStarted"));

  return {
    port: listener.port,
    keepVersion,
    async close() {
      // The order matters. Daemons end first so that they begin no new turns, and conversations
      // close before their agents are ended.
      pluginHost.endDaemons();
      await live.close();
      // Meanwhile the last frames of the turns reach their windows.
      await Promise.all([runner.endAll(), pluginHost.close(), channel.stop(), pause(LAST_WORDS_WAIT_MS)]);
      // Closed only after the wait above, because the windows receive their last events through
      // this listener.
      await listener.close();
      // Last, because the steps before may still write to the stores.
      closeStores();
    },
  };
}

type Stores = Awaited<ReturnType<typeof openStores>>["stores"];

/** What outlives the service. */
async function openStores({ nativeBinding, isFirstStart }: ServiceEnvironment, log: Log) {
  const paths = orvekPaths(resolveOrvekDir());
  // Taken before the database is opened and given back after it is closed, so the lock covers the
  // whole time of use.
  const unlock = lockFolder(paths.dbDir, nativeBinding);
  const { dbFile: file } = paths;
  const database = await openDatabase({ file, log, isFirstStart, ...(nativeBinding && { nativeBinding }) });
  // Settings live in the registry file with a copy in the database, so the database must be open
  // first. The stores built on kept share this one object.
  const kept = createKeptSettings(paths.registryFile, createSettingsCopy(database));
  return {
    stores: {
      workspaces: createWorkspaceStore(database),
      conversations: createConversationStore(database),
      turns: createTurnStore(database),
      transcripts: createTranscriptStore(database),
      saver: new TranscriptSaver(database),
      crons: createCronStore(database),
      channel: createChannelStore(kept, database),
      kept,
      models: createModelStore(kept),
      agentRecords: createAgentRecordStore(kept),
      folderTrust: createFolderTrustStore(kept),
      plugins: createPluginStore(kept),
      skills: createSwitchStore(kept, "skills"),
      specialists: createSwitchStore(kept, "specialists"),
      toolServers: createToolServerStore(kept),
      fileHistory: createFileHistoryStore(paths.fileHistoryDir),
    },
    // Settles the trial of a first start. Until then the file counts as undecided, and close below
    // leaves the database alone.
    keepVersion: () => decide(database, file),
    // While the version is undecided this returns early, and neither the database nor the lock is
    // released here.
    close() {
      // The engine would do more than close it.
      if (isUndecided(file)) return;
      // Closed before the lock is given back, so nobody else gets the folder while the database is
      // still open.
      database.close();
      unlock();
    },
  };
}

type Parts = ReturnType<typeof createParts>;

/** Those who decide, each with what it needs of the others. */
function createParts({
  settings,
  environment: { inactivityLimitMs, chatPlatform, skillMarketUrl },
  stores,
  log,
  origin,
}: ServiceOptions & { stores: Stores; origin(): string }) {
  const { conversations: conversationStore, turns, transcripts, saver } = stores;
  const orvekDir = resolveOrvekDir();
  const paths = orvekPaths(orvekDir);
  const events = new GlobalEventHub();
  const harnesses = createHarnessRegistry(ALL_AGENT_HARNESSES);

  // Put together anew at each call from what the parts say at that moment, so no part has to
  // report its state here. It reads constants declared far below and works only once createParts
  // has returned.
  const agentEnvironment = (): AgentEnvironment => ({
    models: withPluginProviders(stores.models.read(), pluginModels.providers()),
    plugins: plugins.active(),
    skills: skills.placed(),
    specialists: specialists.placed(),
    toolServers: toolServers.active(),
  });
  // The runner, the agent records and the live conversations get this same function, so the
  // fingerprints they hold can be compared with one another.
  const environmentOf = (agent: AgentDescriptor) =>
    environmentFingerprint(agent, harnesses, agentEnvironment());
  // The common way for changes to what agents are given. The arrow is needed because live doesn't
  // exist yet, and live itself needs the runner.
  const changeEnvironment = (change: () => void | Promise<void>) => live.changeEnvironment(change);

  // Handed on as a plain value to the runner and to commandVariables, so it has to be placed
  // before either uses it.
  const programsFolder = placeSearchProgram(orvekDir, settings.agents);
  const runner = createAgentRunner({
    harnesses,
    orvekDir,
    programsFolder,
    version: settings.appVersion,
    environment: agentEnvironment,
    environmentOf,
    origin,
    toolServers(session) {
      // The plug-ins' servers come first in the list and are also shown to the user's own, so that
      // toolServers can take them into account.
      const builtin = pluginHost.sessionServers(session);
      return [...builtin, ...toolServers.sessionServers(session, builtin)];
    },
    toolServerPatienceMs: () => toolServers.patienceMs(),
    log,
  });
  const fileHistory = createFileHistory({
    store: stores.fileHistory,
    // File history and live conversations need each other; this one is created first and looks for
    // live only when asked.
    findTurn: (sessionId) => live.findTurn(sessionId),
  });
  const folderTrust = createFolderTrust({ harnesses: harnesses.agents, store: stores.folderTrust });
  // Worked out once per start. Both the agent records and the skill folders below build on this
  // list.
  const shipped = harnesses.resolveBuiltinAgents(
    settings.agents,
    orvekDir,
    settings.agentsAuthoritative,
    log,
  );
  const agentRecords = createAgentRecords({
    shipped,
    defaultIds: DEFAULT_AGENT_IDS,
    store: stores.agentRecords,
    runner,
    environmentOf,
    unapprovedSettings: folderTrust.unapproved,
    changeEnvironment,
  });
  const live = new LiveConversations({
    conversations: conversationStore,
    turns,
    transcripts,
    saver,
    runner,
    fileHistory,
    folderTrust,
    findAgent: agentRecords.find,
    environmentOf,
    // Passing pluginHost.reminders itself would read the constant before it is set and throw; the
    // same holds for the two callbacks that follow.
    pluginReminders: (id) => pluginHost.reminders(id),
    // Destroys the tool calls still open for the conversation, as an agent that was stopped may
    // leave them hanging.
    onStopped: (id) => pluginHost.endCalls(id),
    // The channel sees the frames of conversations here without live having to know of it.
    onFrame: (id, frame) => channel.follow(id, frame),
    events,
    inactivityLimitMs,
    log,
  });
  const plugins = createPlugins({
    plugins: hostedPlugins,
    store: stores.plugins,
    orvekDir,
    binaries: settings.pluginBinaries,
    changeEnvironment: (change) =>
      changeEnvironment(async () => {
        // Awaited before specialists.follow, which has to see the plug-ins as they are after the
        // change. Both belong to one environment change, so agents don't meet a state in between.
        // Only changes made by the plug-ins need this, which is why the plain changeEnvironment
        // goes to the other parts.
        await change();
        specialists.follow();
      }),
    // Sent when a sign-in turns out different from the one stored, so pages know that their list
    // is out of date.
    onChanged: (pluginId) => events.send("plugin_event", { pluginId, name: PLUGIN_CHANGED, payload: {} }),
    log,
  });
  const agentIds = () => agentRecords.list().map(({ id }) => id);
  const crons = createCrons({
    store: stores.crons,
    findProject: stores.workspaces.find,
    // Workspaces and conversations are created later and themselves use crons or each other, so
    // they are reached through arrows.
    findProjectByFolder: (path) => workspaces.findByFolder(path),
    placeOf: (id) => conversations.placeOf(id),
    createConversation: (conversation) => conversations.create(conversation),
    liveConversation: (id) => live.get(id),
    agentIds,
    onEvent(name, payload) {
      events.send("plugin_event", { pluginId: "cron", name, payload });
      // Only this makes windows look for new conversations.
      const { conversationId } = payload;
      // Sent in addition to the plug-in's event, and only if the payload names a conversation.
      if (conversationId) events.send("conversation_renamed", { conversationId });
    },
    log,
  });
  /** For programs that work beside the agents: what these have, without their keys. */
  const commandVariables = () => {
    // Read at each call, so a command started after a plug-in was switched gets the present
    // variables. Since origin() is called too, this works only once the service listens.
    const ofPlugins = plugins.active().map(({ variables }) => variables);
    return agentVariables(process.env, {}, ofPlugins, programsFolder, origin());
  };
  // Closes another circle: agentEnvironment above asks this for providers, while a change of
  // models goes back through changeEnvironment.
  const pluginModels = createModelSnapshots({
    plugins: hostedPlugins,
    orvekDir,
    // Judged by the installed and enabled state alone. The plug-in host also leaves out those
    // whose routes could not be created, and that isn't known here.
    isActive: (pluginId) => plugins.active().some(({ id }) => id === pluginId),
    changeEnvironment,
    chosenModels: (prefix) => conversationStore.chosenValues(prefix),
    onChanged: (pluginId) =>
      events.send("plugin_event", { pluginId, name: PLUGIN_MODELS_CHANGED, payload: {} }),
    log,
  });
  // Plug-ins reach the service through the ports given here. The cron routes and the scheduler are
  // built on the same crons object, so both see the same jobs.
  const pluginHost = createPluginHost({
    catalogue: hostedPlugins,
    plugins,
    modelsOf: pluginModels.of,
    ports: createPluginPorts({
      live,
      // A conversation that isn't in the store gives undefined, which the ports pass on as null
      // where a plug-in asks for its workspace.
      folderOf: (id) => conversationStore.find(id)?.folder,
      isActive: (pluginId) => plugins.active().some(({ id }) => id === pluginId),
      cron: {
        rest: cronRoutes({ crons, agentIds, isProject: (id) => Boolean(stores.workspaces.find(id)), log }),
        scheduler: crons,
      },
      commandVariables,
      orvekDir,
    }),
    orvekDir,
    origin,
    // Kept as JSON text; a missing conversation or one without extra gives an empty record.
    extraOf: (id) => JSON.parse(conversationStore.find(id)?.extra ?? "{}"),
    // Without the pause a long tool call would count as silence and could reach the inactivity
    // limit. The host calls the returned function when the call's response closes.
    onToolCall: (id) => live.pauseClock(id),
    log,
  });
  // Only active plug-ins count, so switching one off takes its skills and specialists away from
  // agents though the files stay. The others have assets null.
  const pluginsWithAssets = () =>
    plugins
      .active()
      .filter(({ assets }) => assets !== null)
      .map(({ id }) => id);
  const skills = createSkills({
    store: stores.skills,
    skillsDir: paths.skillsDir,
    agentFolders: [paths.defaultAgentSkillsDir, ...shipped.flatMap(({ skillDirs = [] }) => skillDirs)],
    // A function, not a list, because plug-ins may be switched or installed while the service
    // runs.
    pluginFolders: () => pluginsWithAssets().map((id) => ({ id, folder: paths.pluginSkillsDir(id) })),
    changeEnvironment,
    market: createMarket(skillMarketUrl),
    log,
  });
  const specialists = createSpecialists({
    store: stores.specialists,
    specialistsDir: paths.specialistsDir,
    orvekDir,
    agents: harnesses.agents.flatMap((agent) => agent.specialists ?? []),
    // A folder is named for each active plug-in with assets, but isShown is true only where the
    // definition speaks of specialists.
    pluginFolders: () =>
      pluginsWithAssets().map((id) => ({
        id,
        folder: paths.pluginAgentsDir(id),
        isShown: hostedPlugins.some((plugin) => plugin.id === id && plugin.agentAssets?.specialists),
      })),
    changeEnvironment,
    log,
  });
  const toolServers = createToolServers({
    store: stores.toolServers,
    changeEnvironment,
    relieveStarting: (change) => live.relieveStarting(change),
    keepsWaiting: (conversationId) => live.keepsWaiting(conversationId),
    // Each search for tools gets a process family of its own and the variables of that moment.
    findTools: (server) =>
      findTools(server, {
        env: commandVariables(),
        family: new ProcessFamily(orvekDir),
        version: settings.appVersion,
      }),
  });
  const uploads = createUploads({
    findConversation: conversationStore.find,
    dataDir: join(paths.dbDir, "uploads"),
  });
  const conversations = createConversations({
    store: conversationStore,
    workspaces: stores.workspaces,
    workspacesDir: paths.workspacesDir,
    activeAgentId: agentRecords.activeId,
    // Transcripts and queued turns are found by the conversation's number, whereas events and
    // plug-ins know it by its id.
    subAgentFleet: ({ number }) => transcripts.subAgents(number),
    pendingQueue: ({ number }) => turns.queued(number),
    onRenamed: (conversationId) => events.send("conversation_renamed", { conversationId }),
    async end(id) {
      // Plug-ins are told while the conversation is still live. The host logs what one of them
      // throws, so live.end still runs.
      pluginHost.endConversation(id);
      await live.end(id);
    },
    async removeFiles(conversation) {
      // The error is logged and goes no further, so files that can't be removed don't keep the
      // conversation from being deleted.
      try {
        await uploads.removeAllOf(conversation);
        await fileHistory.removeAllOf(conversation.id);
      } catch (error) {
        log.warn({ conversation: conversation.id, error }, "conversation.filesLeft");
      }
    },
  });
  const channel = createChannel({
    store: stores.channel,
    platformAddress: chatPlatform,
    conversations,
    liveConversation: (id) => live.get(id),
    findProject: stores.workspaces.find,
    withdraw: turns.unqueue,
    // Nothing was renamed, but this event is what makes windows look for new conversations.
    onCreated: (conversationId) => events.send("conversation_renamed", { conversationId }),
    log,
  });
  const workspaces = createWorkspaces({
    store: stores.workspaces,
    async removeConversations(workspace) {
      // Called before the first await, so the crons know that the project is gone before its
      // conversations disappear.
      crons.noteProjectDeleted(workspace);
      await conversations.removeAllOf(workspace.id);
    },
  });
  // Git gets a test that holds only for folders of a known conversation or project. The
  // organisation's address is passed as a function, so it can be read again when the settings have
  // changed.
  return {
    events,
    runner,
    fileHistory,
    folderTrust,
    agentRecords,
    live,
    plugins,
    pluginHost,
    skills,
    specialists,
    toolServers,
    uploads,
    channel,
    conversations,
    workspaces,
    models: createModels({ store: stores.models, plugins: pluginModels, changeEnvironment }),
    git: createGit((path) => Boolean(conversations.findByFolder(path) ?? workspaces.findByFolder(path))),
    account: createLocalAccount(() => organisationUrl(stores.kept, settings)),
  };
}

/** Who answers at which address. */
function serviceRoutes({ settings, environment, parts, log }: ServiceOptions & { parts: Parts }) {
  const { pageServerOrigin } = environment;
  const { conversations, live, models, agentRecords, toolServers, pluginHost } = parts;
  // The guard comes first, so it runs before the routes after it. Hono takes handlers in the order
  // they were added: a POST to /api/plugins/x/enable reaches pluginRoutes before anything plug-in
  // x has mounted there. The host's routes carry their full paths and therefore hang at the root.
  return new Hono<{ Bindings: HttpBindings }>()
    .use(guardOrigin([...APP_ORIGINS, ...(pageServerOrigin ? [pageServerOrigin] : [])]))
    .get("/api/health", (c) => c.json(healthOf(settings, environment)))
    .route("/api/account", accountRoutes(parts.account))
    .route("/api/agents", agentRoutes(agentRecords))
    .route("/api/channel", channelRoutes(parts.channel))
    .route("/api/conversations", conversationRoutes({ conversations, onCreated: (id) => live.warmUp(id) }))
    .route("/api/conversations", turnRoutes(live))
    .route("/api/events", eventRoutes(parts.events))
    .route("/api/file-history", fileHistoryRoutes(parts.fileHistory))
    .route("/api/folder-trust", folderTrustRoutes(parts.folderTrust))
    .route("/api/fs", uploadRoutes(parts.uploads))
    .route("/api/git", gitRoutes(parts.git))
    .route("/api/mcp", toolServerRoutes({ toolServers, builtin: pluginHost.toolServers }))
    .route("/api/models", modelRoutes({ models, agentsWithOwnModel: agentRecords.namesWithOwnModel }))
    .route("/api/plugins", pluginRoutes(parts.plugins))
    .route("/api/skills", skillRoutes(parts.skills))
    .route("/api/specialists", specialistRoutes(parts.specialists))
    .route("/api/sub-agents", subAgentRoutes(live))
    .route("/api/workspaces", workspaceRoutes(parts.workspaces))
    .route("/", pluginHost.routes())
    .notFound(answerUnknownPath)
    .onError(answerFailures(log));
}

function healthOf({ appVersion }: BuiltinSettings, { buildCommit, startupId }: ServiceEnvironment) {
  // commit and startupId are missing, not empty, when the environment didn't give them.
  return {
    ok: true,
    name: "orvek-server",
    version: appVersion,
    pid: process.pid,
    ...(buildCommit && { commit: buildCommit }),
    ...(startupId && { startupId }),
  };
}

/** The settings file can correct what the program was built with. */
function organisationUrl(kept: KeptSettings, { enterprise }: BuiltinSettings): string {
  // The stored value can have any shape, so only a string counts. With no entry, or a number in
  // its place, the built-in address is used.
  const own = kept.read("enterprise") as { backendBaseUrl?: unknown } | undefined;
  return typeof own?.backendBaseUrl === "string" ? own.backendBaseUrl : enterprise.backendBaseUrl;
}
