/*
 * Feeds made-up projects and conversations to `buildListRows` and compares the rows that come
 * back, without a browser or a service. `loaded` and `project` make the data, and `given` lays a
 * case over a common starting point: two projects, of which "a" is open. `told` turns a row into a
 * short word, so that a case can state a whole list, with its order, as one line of text.
 */
import { expect, test } from "vitest";
import {
  buildListRows,
  type ListInput,
  type ListRow,
  type LoadedConversations,
} from "#app/sidebar/project-list/row-descriptions.ts";
import { type Conversation, NO_PROJECT_ID, type Workspace } from "#service-api/conversations.ts";

/**
 * `loaded(2)` gives the conversations c0 and c1 as a finished first page; `more` comes last and
 * overrides that. The items have nothing but an id, so a case that needs other fields must bring
 * its own.
 */
function loaded(count: number, more: Partial<LoadedConversations> = {}): LoadedConversations {
  const items = Array.from({ length: count }, (_, number) => ({ id: `c${number}` }) as Conversation);
  return { items, loadedPages: 1, hasNextPage: false, isLoading: false, hasFailed: false, ...more };
}

/**
 * With an id alone the rest follows from it: "a" lies in `/home/a` and is called "a".
 */
const project = (id: string, path = `/home/${id}`, name = id): Workspace => ({ id, name, path });

/** The list with the given conversations in the one open project, or among the chats. */
function given({ inProject, chats, ...input }: Partial<ListInput> & Record<"inProject" | "chats", unknown>) {
  // A list that is undefined gets no entry in the map, which means not loaded yet, unlike a loaded
  // list of length zero. `input` is spread last, so an explicit undefined also overrides a
  // default; that is how a case says that the projects are unknown.
  return buildListRows({
    projects: [project("a"), project("b")],
    projectsFailed: false,
    projectsCollapsed: false,
    expandedProjectIds: ["a"],
    conversations: new Map(
      Object.entries({ a: inProject, [NO_PROJECT_ID]: chats }).filter(([, list]) => list),
    ) as ListInput["conversations"],
    chatsCollapsed: false,
    waiting: [],
    ...input,
  });
}

// From case to case more is folded away, and the mark moves outward with it: from the pager to the
// project and then to the header of the group.
test.each<[string, Partial<ListInput>, string]>([
  ["the next page", {}, "p:more:a approval"],
  ["a collapsed project", { expandedProjectIds: [] }, "p:ws:a approval"],
  ["a collapsed group", { projectsCollapsed: true }, "p:header approval"],
])("what waits behind %s marks the row that hides it", (_where, input, marked) => {
  // The ids "old" and "older" are not among c0 to c4, so these two wait behind a page that is not
  // loaded. One needs an approval and the other a reply, and the row must name the approval.
  const wait = (id: string, status: Conversation["status"]) =>
    ({ id, status, extra: { workspaceId: "a" } }) as Conversation;
  const rows = given({
    inProject: loaded(5, { hasNextPage: true }),
    chats: loaded(0),
    waiting: [wait("old", "waiting_approval"), wait("older", "waiting_reply")],
    ...input,
  });
  // Expects exactly one mark, so a project and its header can't both show it.
  expect(rows.filter((row) => row.hides).map((row) => `${row.key} ${row.hides}`)).toEqual([marked]);
});

/**
 * A pager also says which buttons it offers, as in "s:pager +more"; for the other rows the key is
 * enough.
 */
const told = (row: ListRow) =>
  row.kind === "pager"
    ? `${row.key}${row.showLoadMore ? " +more" : ""}${row.showCollapse ? " +collapse" : ""}`
    : row.key;

/**
 * The surroundings for cases about projects: no chats, so their lists end in "s:header s:empty".
 */
const AROUND = { inProject: undefined, chats: loaded(0) };
/**
 * A case has a title, what differs from the defaults, and the expected rows from top to bottom.
 */
const CASES: [string, Parameters<typeof given>[0], string][] = [
  [
    "before the service has answered",
    { projects: undefined, inProject: undefined, chats: undefined },
    "p:header panel-gap s:header s:loading",
  ],
  [
    "when the projects could not be loaded",
    { ...AROUND, projects: undefined, projectsFailed: true },
    "p:header p:no-projects p:failed panel-gap s:header s:empty",
  ],
  ["without anything", { ...AROUND, projects: [] }, "p:header p:no-projects panel-gap s:header s:empty"],
  [
    "with both groups collapsed",
    { inProject: loaded(2), chats: loaded(2), projectsCollapsed: true, chatsCollapsed: true },
    "p:header panel-gap s:header",
  ],
  [
    "while a project's first page is on its way",
    { ...AROUND, inProject: loaded(0, { isLoading: true }) },
    "p:header p:ws:a p:loading:a p:ws:b panel-gap s:header s:empty",
  ],
  [
    "with a project that has no conversations",
    { ...AROUND, inProject: loaded(0) },
    "p:header p:ws:a p:empty:a p:ws:b panel-gap s:header s:empty",
  ],
  [
    "with a project whose conversations could not be loaded",
    { ...AROUND, inProject: loaded(0, { hasFailed: true }) },
    "p:header p:ws:a p:failed:a p:ws:b panel-gap s:header s:empty",
  ],
  [
    "with more conversations than a project shows; a failed refresh takes none away",
    { ...AROUND, inProject: loaded(2, { hasNextPage: true, loadedPages: 2, hasFailed: true }) },
    "p:header p:ws:a p:s:c0 p:s:c1 p:more:a +more p:ws:b panel-gap s:header s:empty",
  ],
  [
    "with a first page of chats",
    { ...AROUND, projectsCollapsed: true, chats: loaded(1, { hasNextPage: true }) },
    "p:header panel-gap s:header s:c0 s:pager +more",
  ],
  [
    "with all pages of chats",
    { ...AROUND, projectsCollapsed: true, chats: loaded(1, { loadedPages: 2 }) },
    "p:header panel-gap s:header s:c0 s:pager +collapse",
  ],
];

test.each(CASES)("the list %s", (_, input, rows) => {
  expect(given(input).map(told).join(" ")).toBe(rows);
});

// The first two sites both lie in a folder "app", so one folder is not enough and the hint takes
// two. The third gets two as well, though "code" alone would tell it apart, and its backslashes
// become slashes. "thesis" shares its name with none and gets no hint.
test("projects of the same name say where they lie, as briefly as they can", () => {
  const projects = [
    project("1", "/home/me/work/app/site", "site"),
    project("2", "/home/me/private/app/site", "site"),
    project("3", "C:\\code\\site", "site"),
    project("4", "/home/me/thesis"),
  ];
  const rows = given({ ...AROUND, projects }).filter((row) => row.kind === "workspace");
  expect(rows.map(({ hint }) => hint)).toEqual(["work/app", "private/app", "C:/code", undefined]);
});
