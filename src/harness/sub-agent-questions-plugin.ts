import { FILE_HISTORY_ORIGIN_ENV } from "./file-history-plugin.ts";

/**
 * OpenCode asks its client only for what the client's own session wants to do. A sub-agent has a session of its own, and
 * would wait for its permission for ever. This module has the service put the question to the user.
 */
export const SUB_AGENT_QUESTIONS_PLUGIN_SOURCE = `// Written anew at every start of OpenCode; changes are lost.
const KINDS = { edit: "edit", bash: "execute", webfetch: "fetch", read: "read" };
const OPTIONS = [
  { optionId: "once", kind: "allow_once", name: "Allow once" },
  { optionId: "always", kind: "allow_always", name: "Always allow" },
  { optionId: "reject", kind: "reject_once", name: "Reject" },
];

export const OrvekSubAgentQuestionsPlugin = async ({ client }) => {
  const origin = process.env.${FILE_HISTORY_ORIGIN_ENV};
  if (!origin) return {};

  const find = async (id) => (await client.session.get({ path: { id } })).data;

  const askUser = async (session, toolCall) => {
    const response = await fetch(origin + "/api/sub-agents/permission?session=" + encodeURIComponent(session), {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ toolCall, options: OPTIONS }),
      // The user may take his time.
      timeout: false,
    });
    return response.ok ? (await response.json()).optionId : undefined;
  };

  /** Of some tools it is asked only by name. What they are called with is told within the same moment. */
  const inputOf = async (session, { messageID, callID }) => {
    for (let look = 0; look < 20; look++) {
      const { data } = await client.session.message({ path: { id: session, messageID } });
      const input = data?.parts.find((part) => part.callID === callID)?.state.input ?? {};
      if (Object.keys(input).length > 0) return input;
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
    return {};
  };

  const passOn = async ({ id, sessionID, permission, patterns, metadata = {}, tool }) => {
    const asking = await find(sessionID);
    let session = asking;
    while (session?.parentID) session = await find(session.parentID);
    if (session === asking) return;
    const path = metadata.filepath;
    const isNamedOnly = Object.keys(metadata).length === 0;
    const input = isNamedOnly && tool ? await inputOf(sessionID, tool) : metadata;
    const toolCall = {
      toolCallId: tool?.callID ?? id,
      title: path ?? metadata.command ?? (isNamedOnly ? permission : patterns.join(", ")),
      kind: KINDS[permission] ?? "other",
      status: "pending",
      ...(path && { locations: [{ path }] }),
      rawInput: { ...input, forwarded: true, requesterAgentName: asking.agent },
    };
    const answer = await askUser(session.id, toolCall).catch(() => undefined);
    await client.postSessionIdPermissionsPermissionId({
      path: { id: sessionID, permissionID: id },
      body: { response: answer ?? "reject" },
    });
  };

  return {
    event: async ({ event }) => {
      if (event.type === "permission.asked") passOn(event.properties).catch(console.error);
    },
  };
};
`;
