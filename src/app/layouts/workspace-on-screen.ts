import { useParams } from "@tanstack/react-router";
import { useMemo } from "react";
import { NO_PROJECT_ID } from "#service-api/conversations.ts";
import { useAppConfig } from "#service-client/app-config.tsx";
import type { FileSystemProvider } from "#service-client/file-system.ts";
import { useConversation } from "#service-client/queries/conversations.ts";
import { useWorkspaceList } from "#service-client/queries/workspaces.ts";
import { useAppStateStore } from "../stores/app-state.ts";

/** The folder that the page on screen works in, and the way to its files where the host offers one. */
export function useWorkspaceOnScreen(): {
  root: string | null;
  files: FileSystemProvider | null;
  /** A conversation that has just been opened doesn't tell its folder yet. */
  isKnown: boolean;
} {
  const { conversationId } = useParams({ strict: false });
  const { data: conversation, isPending } = useConversation(conversationId);
  const { data: projects } = useWorkspaceList();
  const chosenId = useAppStateStore((state) => state.selectedWorkspaceId);
  const { fileSystemProviderFactory } = useAppConfig();
  const projectId = conversationId ? conversation?.extra.workspaceId : chosenId;
  const project = projectId === NO_PROJECT_ID ? undefined : projects?.find(({ id }) => id === projectId);
  // A conversation without a project has a folder of its own.
  const root = project?.path ?? (conversationId && conversation?.extra.workspace) ?? null;
  const id = project?.id ?? conversationId;
  const files = useMemo(
    () => (root && id && fileSystemProviderFactory?.({ id, path: root })) || null,
    [root, id, fileSystemProviderFactory],
  );
  return { root: root || null, files, isKnown: !conversationId || !isPending };
}
