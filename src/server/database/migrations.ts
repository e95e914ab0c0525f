/*
 * Holds the database schema as an ordered list of SQL steps and brings a database up to the end of
 * that list. The engine's user_version counts how many steps a file has been through, so a step is
 * known by its position alone: a new one goes at the end, and moving or removing one would make
 * that count point at the wrong steps. openDatabase asks needsMigration first, since data that is
 * about to change may have to stay undecided, and then awaits migrate before it hands the database
 * out. The rescue of a damaged file runs migrate too, on the empty file that takes the rows.
 */
import { rmSync } from "node:fs";
import type { Database } from "./database.ts";
import { isQuickToRead } from "./quick-to-read.ts";

/**
 * The schema, as the steps that lead to it. A step that has been released is never changed; whatever is new comes as a
 * further step.
 */
export const MIGRATIONS: readonly string[] = [
  `
  CREATE TABLE workspaces (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    path TEXT NOT NULL,
    -- The same folder can be written in several ways.
    real_path TEXT NOT NULL UNIQUE,
    created_at INTEGER NOT NULL
  ) STRICT;

  CREATE TABLE conversations (
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    id TEXT NOT NULL UNIQUE,
    name TEXT NOT NULL,
    named_by_user INTEGER NOT NULL DEFAULT 0,
    status TEXT NOT NULL DEFAULT 'idle',
    workspace_id TEXT REFERENCES workspaces (id),
    folder TEXT NOT NULL,
    -- What else the creator said about it.
    extra TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    agent_session TEXT,
    chosen_options TEXT NOT NULL DEFAULT '{}',
    usage TEXT
  ) STRICT;
  CREATE INDEX conversations_by_activity ON conversations (updated_at);
  CREATE INDEX conversations_by_workspace ON conversations (workspace_id, updated_at);
  CREATE INDEX conversations_by_folder ON conversations (folder, updated_at);

  CREATE TABLE turns (
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    id TEXT NOT NULL UNIQUE,
    conversation INTEGER NOT NULL REFERENCES conversations (number) ON DELETE CASCADE,
    started_at INTEGER NOT NULL,
    ended_at INTEGER,
    stop_reason TEXT
  ) STRICT;
  CREATE INDEX turns_by_conversation ON turns (conversation, number);
  CREATE INDEX turns_running ON turns (conversation) WHERE ended_at IS NULL;

  -- What the user was asked. What is no longer open is kept for windows that didn't hear of it.
  CREATE TABLE requests (
    number INTEGER PRIMARY KEY,
    id TEXT NOT NULL UNIQUE,
    conversation INTEGER NOT NULL REFERENCES conversations (number) ON DELETE CASCADE,
    kind TEXT NOT NULL,
    is_open INTEGER NOT NULL DEFAULT 1
  ) STRICT;
  CREATE INDEX requests_by_conversation ON requests (conversation, is_open);

  -- The number holds the conversation in its upper part, so that the entries of one conversation lie together in their
  -- order; see messageNumber().
  CREATE TABLE messages (
    number INTEGER PRIMARY KEY,
    conversation INTEGER NOT NULL REFERENCES conversations (number) ON DELETE CASCADE,
    id TEXT NOT NULL,
    turn_id TEXT NOT NULL,
    type TEXT NOT NULL,
    -- The tool call whose sub-agent made this entry.
    parent TEXT,
    -- The entry as JSON, without its text.
    record TEXT NOT NULL,
    text TEXT
  ) STRICT;
  CREATE UNIQUE INDEX messages_by_id ON messages (conversation, id);
  CREATE INDEX messages_of_sub_agents ON messages (conversation, parent) WHERE parent IS NOT NULL;

  -- What is too long for the row itself, in pieces: appending to a long text must not write all of it again.
  CREATE TABLE message_texts (
    message INTEGER NOT NULL REFERENCES messages (number) ON DELETE CASCADE,
    part INTEGER NOT NULL,
    text TEXT NOT NULL,
    PRIMARY KEY (message, part)
  ) STRICT, WITHOUT ROWID;

  -- Which pieces of words occur in a message, or in the name of a conversation (position 0).
  CREATE VIRTUAL TABLE search USING fts5 (
    terms, content='', contentless_delete=1, detail=none, prefix='1 2',
    tokenize="unicode61 remove_diacritics 0 categories 'L* N* Co M*'"
  );

  -- What settings.json held for the service, in case the file is damaged.
  CREATE TABLE registry_copy (key TEXT PRIMARY KEY, value TEXT NOT NULL) STRICT;
  `,
  `
  -- What the user has written ahead while the agent was at work.
  CREATE TABLE queue_items (
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    id TEXT NOT NULL UNIQUE,
    conversation INTEGER NOT NULL REFERENCES conversations (number) ON DELETE CASCADE,
    text TEXT NOT NULL,
    -- Paths as a JSON list.
    files TEXT NOT NULL
  ) STRICT;
  CREATE INDEX queue_items_by_conversation ON queue_items (conversation, number);
  `,
  `
  -- Prompts that are said when their time comes.
  CREATE TABLE cron_jobs (
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    id TEXT NOT NULL UNIQUE,
    name TEXT NOT NULL,
    prompt TEXT NOT NULL,
    -- JSON.
    schedule TEXT NOT NULL,
    agent_id TEXT NOT NULL,
    -- Stays when the project is deleted.
    workspace_id TEXT,
    -- Where it runs without a project; of a deleted project, where that was.
    folder TEXT,
    created_by TEXT NOT NULL,
    status TEXT NOT NULL DEFAULT 'active',
    failures INTEGER NOT NULL DEFAULT 0,
    -- Only active ones have a next time. When it was reckoned tells whether the clock has been set back since.
    next_run_at INTEGER,
    reckoned_at INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX cron_jobs_by_time ON cron_jobs (next_run_at, reckoned_at) WHERE next_run_at IS NOT NULL;

  CREATE TABLE cron_runs (
    number INTEGER PRIMARY KEY AUTOINCREMENT,
    id TEXT NOT NULL UNIQUE,
    job INTEGER NOT NULL REFERENCES cron_jobs (number) ON DELETE CASCADE,
    due_at INTEGER NOT NULL,
    last_due_at INTEGER,
    status TEXT NOT NULL,
    conversation_id TEXT,
    started_at INTEGER,
    finished_at INTEGER,
    -- JSON.
    failure TEXT,
    UNIQUE (job, due_at)
  ) STRICT;
  CREATE INDEX cron_runs_by_job ON cron_runs (job, number);
  CREATE INDEX cron_runs_open ON cron_runs (job) WHERE status IN ('due', 'running');
  `,
  `
  -- The conversations that belong to chats elsewhere.
  CREATE TABLE channel_chats (
    place TEXT PRIMARY KEY,
    conversation INTEGER NOT NULL REFERENCES conversations (number) ON DELETE CASCADE
  ) STRICT;
  CREATE INDEX channel_chats_by_conversation ON channel_chats (conversation);

  -- What was said there lately: it may come more than once.
  CREATE TABLE channel_messages (
    id TEXT PRIMARY KEY,
    -- The id of the queue's item while it waits.
    prompt TEXT NOT NULL,
    received_at INTEGER NOT NULL,
    is_answered INTEGER NOT NULL DEFAULT 0
  ) STRICT;
  `,
];

/** Whether there is data that a step would change. */
export function needsMigration(database: Database, migrations: readonly string[]): boolean {
  // A new file has version 0 and holds nothing that could be lost, so it doesn't count. A version
  // above the list gives false as well; migrate is the one that refuses it. With four steps, 1 to
  // 3 give true, 0 and 4 give false.
  const version = versionOf(database);
  return version > 0 && version < migrations.length;
}

function versionOf(database: Database): number {
  return Number(database.pragma("user_version", { simple: true }));
}

/** Brings the database to the last step, all or nothing, and keeps a copy of what was there before unless that is large. */
export async function migrate(
  database: Database,
  migrations: readonly string[],
  file: string,
): Promise<void> {
  const version = versionOf(database);
  // The usual start ends here, with no copy and no transaction.
  if (version === migrations.length) return;
  // The steps of a newer schema aren't known here, so the start fails before anything is copied or
  // changed.
  if (version > migrations.length) {
    throw new Error(
      `The data in ${file} was written by a newer version of the program. Install that version to open it.`,
    );
  }
  // An empty database needs no copy. Above the size limit the steps run without one, and then the
  // transaction is the only protection.
  if (version > 0 && isQuickToRead(file)) {
    // The name carries the version that is being reached: going from 2 to 4 leaves a file ending
    // in .before-4, beside copies made for other versions.
    const copy = `${file}.before-${migrations.length}`;
    // A try that failed after its copy leaves one under the same name; force lets a missing one
    // pass.
    rmSync(copy, { force: true });
    // The engine makes the copy, so it also holds what is still in the write-ahead log, which
    // copying the file alone would miss. It has to be complete before the first step: if it fails,
    // the schema stays untouched.
    await database.backup(copy);
  }
  // The function given to transaction must be synchronous, so the awaited backup can't move in
  // here. An error in any step rolls back all of them, and the next start begins from the old
  // version again.
  database.transaction(() => {
    // The version is also the index of the first step still to run: at 2 of 4, the steps at index
    // 2 and 3 run; at 0, all do.
    for (const step of migrations.slice(version)) database.exec(step);
    database.pragma(`user_version = ${migrations.length}`);
  })();
}
