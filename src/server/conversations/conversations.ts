/*
 * Creates, finds, lists, renames and deletes conversations on top of the store, and shapes stored
 * rows into what clients get. Methods that take an id look the row up first and fail with a 404 if
 * it is gone, before anything is changed. Queue, sub-agents, running work and kept files belong to
 * others, who are reached through the callbacks in the options.
 */
import { randomUUID } from "node:crypto";
import { mkdirSync } from "node:fs";
import { rmdir } from "node:fs/promises";
import { join } from "node:path";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type {
  Conversation,
  CreateConversationBody,
  Page,
  PendingQueueItem,
  SubAgentFleetItem,
} from "#service-api/conversations.ts";
import { NO_PROJECT_ID } from "#service-api/conversations.ts";
import type { WorkspaceStore } from "../workspaces/store.ts";
import type { ConversationStore, StoredConversation } from "./store.ts";

export type Conversations = ReturnType<typeof createConversations>;

export interface ConversationsOptions {
  store: ConversationStore;
  workspaces: WorkspaceStore;
  /** Holds the folders of conversations without a project. */
  workspacesDir: string;
  /**
   * Asked when a new conversation names no backend; undefined leaves the backend out of what is
   * stored.
   */
  activeAgentId(): string | undefined;
  subAgentFleet(conversation: StoredConversation): SubAgentFleetItem[];
  pendingQueue(conversation: StoredConversation): PendingQueueItem[];
  onRenamed(id: string): void;
  /** Ends whatever goes on in a conversation that is about to be deleted. */
  end(id: string): Promise<void>;
  /** Removes the files that the program has kept for it. */
  removeFiles(conversation: StoredConversation): Promise<void>;
}

export function createConversations(options: ConversationsOptions) {
  const { store, workspaces, workspacesDir } = options;

  function existing(id: string): StoredConversation {
    const conversation = store.find(id);
    if (!conversation)
      throw new ServiceFailure(404, "This conversation no longer exists.", { code: "conversation_gone" });
    return conversation;
  }

  async function remove(id: string): Promise<void> {
    const conversation = existing(id);
    // Taken from the row while it exists, since the folder and the files are dealt with after it
    // has been removed.
    const { number, folder } = conversation;
    // Work has to end before the row and files go, or it could still write to them. If ending
    // fails, the conversation stays.
    await options.end(id);
    store.remove(number);
    await options.removeFiles(conversation);
    // The folder was made for this conversation alone; files that were made for the user stay.
    if (folder === join(workspacesDir, id)) await rmdir(folder).catch(() => {});
  }

  return {
    create({ name, extra, model }: Omit<CreateConversationBody, "type" | "acp">): Conversation {
      const { workspace, workspaceId, ...others } = extra;
      if (workspaceId && !workspaces.find(workspaceId)) {
        throw new ServiceFailure(404, "This project no longer exists.", { code: "project_gone" });
      }
      const id = randomUUID();
      // An empty workspace counts as none, so the conversation gets a folder named after its id.
      // Only that folder is created here; a given one is taken as it is.
      const folder = workspace || join(workspacesDir, id);
      if (!workspace) mkdirSync(folder, { recursive: true });
      const backend = others.backend || options.activeAgentId();
      // Folder and project have fields of their own and are kept out of the JSON; toConversation
      // puts them back.
      const stored = store.insert({
        id,
        name,
        folder,
        workspaceId: workspaceId || null,
        extra: JSON.stringify({ ...others, ...(backend && { backend }) }),
        chosenOptions: JSON.stringify(model ? { [model.id]: model.use_model } : {}),
        createdAt: Date.now(),
      });
      return toConversation(stored);
    },

    get(id: string): Conversation {
      // The lists from the callbacks must come after the spread, as toConversation sets both to
      // empty.
      const stored = existing(id);
      return {
        ...toConversation(stored),
        pendingQueue: options.pendingQueue(stored),
        subAgentFleet: options.subAgentFleet(stored),
      };
    },

    /** Where another conversation has to work to be beside this one. */
    placeOf(id: string): Pick<CreateConversationBody["extra"], "workspace" | "workspaceId"> {
      const { folder, workspaceId } = existing(id);
      if (workspaceId) return { workspace: folder, workspaceId };
      // A folder made for this conversation alone isn't shared: "" makes create give the new one
      // its own.
      return { workspace: folder === join(workspacesDir, id) ? "" : folder };
    },

    findByFolder(folder: string): Conversation | undefined {
      const stored = store.findByFolder(folder);
      return stored && toConversation(stored);
    },

    // Despite its name, workspace holds a project id here. Missing or empty, it sets no filter;
    // NO_PROJECT_ID becomes null, which stands for conversations without a project.
    list(workspace: string | undefined, offset: number, limit: number): Page<Conversation> {
      const project = workspace ? { workspaceId: workspace === NO_PROJECT_ID ? null : workspace } : undefined;
      return toPage(store.page(project, offset, limit));
    },

    /** Those that wait for the user, wherever they stand in the lists. */
    waiting: (): Conversation[] => store.waiting().map(toConversation),

    search: (text: string, offset: number, limit: number): Page<Conversation> =>
      toPage(store.search(text, offset, limit)),

    rename(id: string, name: string): void {
      // An unknown id throws here, so onRenamed hears only of names that were stored.
      store.rename(existing(id).number, name, true);
      options.onRenamed(id);
    },

    remove,

    async removeAllOf(workspaceId: string): Promise<void> {
      // The removals run side by side. If one fails, the promise rejects at once while the others
      // carry on.
      await Promise.all(store.idsOfProject(workspaceId).map(remove));
    },
  };
}

function toPage({ items, total }: Page<StoredConversation>): Page<Conversation> {
  return { items: items.map((stored) => toConversation(stored)), total };
}

/** What the pages get. They ask for a single conversation before they show its queue and its sub-agents. */
function toConversation({
  id,
  name,
  status,
  workspaceId,
  folder,
  extra,
  createdAt,
  updatedAt,
}: StoredConversation): Conversation {
  // The stored folder is set after the parsed JSON, so it wins over a workspace in there.
  return {
    id,
    name,
    status,
    created_at: createdAt,
    updated_at: updatedAt,
    extra: { ...JSON.parse(extra), workspace: folder, ...(workspaceId && { workspaceId }) },
    pendingQueue: [],
    subAgentFleet: [],
  };
}
