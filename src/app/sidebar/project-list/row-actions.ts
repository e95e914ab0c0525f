import { createContext, use, useLayoutEffect, useRef, useState } from "react";
import type { Conversation, Workspace } from "#service-api/conversations.ts";
import type { ConversationNav } from "../../routes/use-conversation-nav.ts";

/** What rows can do. It stays the same for as long as the list lives, so that no row is drawn because of it. */
export interface RowActions extends ConversationNav {
  addProject(): void;
  reloadProjects(): void;
  toggleGroup(group: "projects" | "chats"): void;
  toggleProject(id: string): void;
  chooseFolder(projectId: string): void;
  /** Of a conversation, or of a project. */
  showFiles(of: { conversationId: string } | { projectId: string }): void;
  startRename(rowKey: string): void;
  endRename(): void;
  renameProject(id: string, name: string): Promise<boolean>;
  renameConversation(id: string, name: string): Promise<boolean>;
  askToDelete(target: { project: Workspace } | { conversation: Conversation }): void;
  loadMore(workspaceId: string): void;
  foldPages(workspaceId: string): void;
}

const RowActionsContext = createContext<RowActions | null>(null);

export const RowActionsProvider = RowActionsContext.Provider;

export function useRowActions(): RowActions {
  const actions = use(RowActionsContext);
  if (!actions) throw new Error("A row of the sidebar stands outside of its list");
  return actions;
}

/** The same functions for as long as the component lives; each does what its newest version does. */
export function useLastingActions(actions: RowActions): RowActions {
  const newest = useRef(actions);
  useLayoutEffect(() => {
    newest.current = actions;
  });
  return useState(() => {
    const names = Object.keys(actions) as (keyof RowActions)[];
    const lasting = names.map((name) => [
      name,
      (...given: never[]) => (newest.current[name] as (...given: never[]) => unknown)(...given),
    ]);
    return Object.fromEntries(lasting) as RowActions;
  })[0];
}
