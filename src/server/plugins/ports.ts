/*
 * Translates what plug-ins may ask of the service into calls on conversations, folders and crons.
 * Requests about a conversation go through find, which turns a known failure into undefined, so a
 * plug-in asking about one that has gone gets an empty answer instead of an exception.
 */
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { CronNeeds } from "#plugins/cron/needs.ts";
import type { MonitorNeeds } from "#plugins/monitor/needs.ts";
import type { QuestionNeeds } from "#plugins/question/needs.ts";
import type { VantrelNeeds } from "#plugins/vantrel/needs.ts";
import type { LiveConversation } from "../turns/live-conversation.ts";
import type { LiveConversations } from "../turns/live-conversations.ts";
import { createCommandPlaces } from "./command-places.ts";

/** All that plug-ins ask of the service. */
export type PluginPorts = Required<CronNeeds & MonitorNeeds & QuestionNeeds & VantrelNeeds>;

export interface PluginPortsOptions {
  live: LiveConversations;
  /** Undefined when there is no such conversation. */
  folderOf(conversationId: string): string | undefined;
  isActive(pluginId: string): boolean;
  cron: PluginPorts["cron"];
  /** What commands that work for agents are started with. */
  commandVariables(): NodeJS.ProcessEnv;
  orvekDir: string;
}

export function createPluginPorts({
  live,
  folderOf,
  isActive,
  cron,
  commandVariables,
  orvekDir,
}: PluginPortsOptions): PluginPorts {
  return {
    cron,
    monitor: { placeOf: createCommandPlaces({ folderOf, variables: commandVariables, orvekDir }) },
    vantrel: {
      // The port speaks of a missing folder as null, folderOf as undefined.
      workspaceOf: (conversationId) => folderOf(conversationId) ?? null,
      isActive: async () => isActive("vantrel"),
      handOver: (conversationId, answer, link) => find(conversationId)?.handOver({ answer, link }),
      orvekDir,
    },
    question: {
      createExternalElicitation(conversationId, message, requestedSchema) {
        const form = find(conversationId)?.ask("elicitation", { message, requestedSchema });
        if (!form) return null;
        // A form that closes without an answer counts as cancelled, so the plug-in receives an
        // action in that case too.
        const answer = form.answer.then((given) => given ?? { action: "cancel" });
        return { requestId: form.requestId, answer };
      },
      respondElicitation: (conversationId, requestId, action) =>
        find(conversationId)?.answer("elicitation", requestId, { action }),
    },
  };

  function find(conversationId: string): LiveConversation | undefined {
    try {
      return live.get(conversationId);
    } catch (error) {
      // Only the service's own failures mean that there is nothing to act on. Other errors go on
      // to the caller, or real faults would look like a missing conversation.
      if (error instanceof ServiceFailure) return undefined;
      throw error;
    }
  }
}
