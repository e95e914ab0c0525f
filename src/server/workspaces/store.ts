/*
 * Reads and writes the rows of projects through statements prepared once per database. Each row
 * holds the folder twice: `path` goes back to callers, while `real_path` only serves to look a
 * project up.
 */
import type { Workspace } from "#service-api/conversations.ts";
import type { Database } from "../database/database.ts";

export type WorkspaceStore = ReturnType<typeof createWorkspaceStore>;

export function createWorkspaceStore(database: Database) {
  // `rowid` decides between projects with the same creation time, so the list keeps a steady
  // order.
  const all = database.prepare<[], Workspace>(
    "SELECT id, name, path FROM workspaces ORDER BY created_at, rowid",
  );
  const byId = database.prepare<[string], Workspace>("SELECT id, name, path FROM workspaces WHERE id = ?");
  const byRealPath = database.prepare<[string], Workspace>(
    "SELECT id, name, path FROM workspaces WHERE real_path = ?",
  );
  const insert = database.prepare(
    `INSERT INTO workspaces (id, name, path, real_path, created_at)
     VALUES (@id, @name, @path, @realPath, @createdAt)`,
  );
  const rename = database.prepare("UPDATE workspaces SET name = @name WHERE id = @id");
  const move = database.prepare("UPDATE workspaces SET path = @path, real_path = @realPath WHERE id = @id");
  const moveConversations = database.prepare(
    "UPDATE conversations SET folder = @path WHERE workspace_id = @id",
  );
  const remove = database.prepare("DELETE FROM workspaces WHERE id = ?");

  return {
    all: () => all.all(),
    find: (id: string) => byId.get(id),
    findByRealPath: (realPath: string) => byRealPath.get(realPath),
    insert: (workspace: Workspace & { realPath: string; createdAt: number }) => void insert.run(workspace),
    // An unknown id changes no row and raises no error, so callers check beforehand that the
    // project exists.
    rename: (id: string, name: string) => void rename.run({ id, name }),
    /** Its conversations go with it: pages know a conversation's project by the folder. */
    move: database.transaction((id: string, path: string, realPath: string) => {
      // Both updates run in one transaction: if the second throws, the first is undone too.
      move.run({ id, path, realPath });
      moveConversations.run({ id, path });
    }),
    remove: (id: string) => void remove.run(id),
  };
}
