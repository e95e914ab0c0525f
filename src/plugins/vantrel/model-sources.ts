/** What the two editions tell of the user's servings, in one form. */
import { listItems } from "#vantrel-sdk/calls/body.ts";
import type { CloudVantrelClient } from "#vantrel-sdk/cloud/client.ts";
import {
  CredentialStore,
  StoredCredentialProvider,
  type VantrelEdition,
} from "#vantrel-sdk/core/credentials.ts";
import { VantrelApiError } from "#vantrel-sdk/core/errors.ts";
import { filledText, recordOf, type Wire } from "#vantrel-sdk/core/values.ts";
import { VantrelClient } from "#vantrel-sdk/edition.ts";
import { privateApi } from "#vantrel-sdk/private/api.ts";
import { AllowAllPrivateApiAccessPolicy, PrivateV2Transport } from "#vantrel-sdk/private/transport.ts";

/**
 * Also how listAllPages knows the last page: one with fewer rows than this.
 */
const LIST_PAGE_SIZE = 100;
/**
 * With 100 rows to a page, a listing stops at 5000 rows.
 */
const MAX_LIST_PAGES = 50;
/**
 * Used twice: as a filter in the request, and again by rowReader on what comes back.
 */
const SUPPORTED_SERVING_TYPES = ["EXCLUSIVE", "SERVERLESS", "CUSTOM"];
const RUNNING = ["RUNNING"];
const ACCESS_FORBIDDEN_CODE = "AccessForbidden";

export interface ServingRow {
  id: string;
  name: string;
  projectName?: string;
  /** Where it answers; empty while it has no address. */
  baseUrl: string;
  /** The platform's model that it serves. */
  platformModel?: string;
  servingType: string;
  /**
   * As the platform writes it. A row without one carries the text "undefined", which models.ts
   * treats as not running.
   */
  status: string;
}

export interface Pages<Row> {
  items: Row[];
  /** False when there are more than anybody asks for. */
  exhausted: boolean;
}

export interface ModelSource {
  /** The account's keys, oldest first. */
  keyIds(): Promise<string[]>;
  /**
   * Undefined when the platform's answer holds no usable text.
   */
  revealKey(id: string): Promise<string | undefined>;
  workspaces(): Promise<{ id: string; isEnabled: boolean }[]>;
  servings(workspaceId: string): Promise<Pages<ServingRow>>;
}

export async function openModelSource(edition: VantrelEdition): Promise<ModelSource> {
  if (edition === "private") return privateSource();
  const client = await VantrelClient.connect({ autoBuildContext: false });
  // connect isn't told the edition, so its result is compared with the one the caller read
  // earlier. The check also narrows the type to the client that cloudSource takes.
  if (client.edition !== "cloud") throw new Error("The user has signed in elsewhere meanwhile.");
  return cloudSource(client);
}

/** Asks the service by itself, without the discovery that decides about agents' tools. */
function privateSource(): ModelSource {
  const provider = new StoredCredentialProvider(new CredentialStore());
  const api = privateApi(new PrivateV2Transport(provider, new AllowAllPrivateApiAccessPolicy()));
  const page = (number: number) => ({ PageNumber: number, PageSize: LIST_PAGE_SIZE });
  return {
    // The keys come from a single call, without paging.
    keyIds: async () => oldestFirst(listItems(await api.user.listApiKeys(), ["Items"]), "KeyId", "CreatedAt"),
    revealKey: async (id) => filledText((await api.user.getApiKeyPlaintext({ ApiKeyId: id })).Value),
    async workspaces() {
      const { items } = await listAllPages(async (number) =>
        listItems(await api.workspace.listWorkspaces(page(number)), ["Items"]),
      );
      const ids = items.flatMap(({ Id }) => filledText(Id) ?? []);
      // Nothing in these rows is read as a switch, so each workspace counts as enabled and gets
      // asked for its servings.
      return ids.map((id) => ({ id, isEnabled: true }));
    },
    async servings(workspaceId) {
      const filter = { InferenceServingType: SUPPORTED_SERVING_TYPES, Status: RUNNING };
      const ask = async (number: number) =>
        listItems(
          await api.inferenceServing.listServings({
            WorkspaceId: workspaceId,
            ...page(number),
            FilterBy: filter,
          }),
          ["Items"],
        );
      try {
        // Rows are converted after paging, since privateRow drops some and listAllPages judges by
        // the length of a page.
        const { items, exhausted } = await listAllPages(ask);
        return { items: items.flatMap(privateRow), exhausted };
      } catch (error) {
        // The user may not serve models there, so there are none.
        if (error instanceof VantrelApiError && error.apiCode === ACCESS_FORBIDDEN_CODE)
          return { items: [], exhausted: true };
        // Other failures go on to the caller, which marks the workspace as incomplete. An empty
        // list here would claim that it has no servings.
        throw error;
      }
    },
  };
}

function cloudSource({ apiKeys, contextService, inferenceServings }: CloudVantrelClient): ModelSource {
  return {
    keyIds: async () => oldestFirst(await apiKeys.list(), "key_id", "created_at"),
    revealKey: async (id) => filledText((await apiKeys.reveal(id)).value),
    async workspaces() {
      const { workspaces } = await contextService.options();
      return workspaces.map(({ id, enabled }) => ({ id, isEnabled: enabled }));
    },
    // Lacks the exception that the private edition makes for forbidden access: here that error
    // reaches the caller like the rest.
    async servings(workspaceId) {
      const options = { workspaceId, statuses: RUNNING, servingTypes: SUPPORTED_SERVING_TYPES };
      const { items, exhausted } = await listAllPages(async (page) =>
        listItems(await inferenceServings.list({ ...options, page, pageSize: LIST_PAGE_SIZE }), [
          "inference_servings",
        ]),
      );
      return { items: items.flatMap(cloudRow), exhausted };
    },
  };
}

/**
 * Pages count from 1. With 230 rows it asks three times (100, 100, 30) and is exhausted; with
 * exactly 200 it also needs a third, empty page to know.
 */
async function listAllPages<Row>(fetchPage: (page: number) => Promise<Row[]>): Promise<Pages<Row>> {
  const items: Row[] = [];
  for (let page = 1; page <= MAX_LIST_PAGES; page++) {
    const found = await fetchPage(page);
    items.push(...found);
    // fetchPage must return the page as it came. If it left rows out, a full page would look like
    // the last one and the rest would be missed.
    if (found.length < LIST_PAGE_SIZE) return { items, exhausted: true };
  }
  // The last page allowed was full, so there may be more. Exactly 5000 rows end here too.
  return { items, exhausted: false };
}

/** Of those without a time nobody knows better; ids decide between equals, so that it is the same one each time. */
function oldestFirst(keys: Wire[], idName: string, timeName: string): string[] {
  return keys
    .flatMap((key) => {
      // Keys without an id are dropped, as nobody could reveal them. A missing time becomes empty
      // text, which sorts before the others.
      const id = filledText(key[idName]);
      return id ? [{ id, createdAt: String(key[timeName] ?? "") }] : [];
    })
    .sort((a, b) => compare(a.createdAt, b.createdAt) || compare(a.id, b.id))
    .map(({ id }) => id);
}

/**
 * Compares plain characters instead of using the locale, so the order is the same on every
 * machine. Zero for equals lets oldestFirst go on to the ids.
 */
function compare(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0;
}

/**
 * The two readers differ only in the field names of their edition; a field added to one needs its
 * counterpart in the other.
 */
const privateRow = rowReader({
  id: "InferenceServingId",
  name: "Name",
  type: "InferenceServingType",
  status: "Status",
  project: "Project",
  extra: "ExtraInfo",
  service: "Service",
  model: "Model",
});
const cloudRow = rowReader({
  id: "inference_serving_id",
  name: "name",
  type: "inference_serving_type",
  status: "status",
  project: "project",
  extra: "extra_info",
  service: "service",
  model: "model",
});

/**
 * The name entry serves three times: for the row itself, and inside its project and model records.
 */
type RowNames = Record<"id" | "name" | "type" | "status" | "project" | "extra" | "service" | "model", string>;

/** Nothing for rows without an id or of a kind that serves no models. */
function rowReader(names: RowNames) {
  // Gives a list of one or none, so that flatMap converts and filters in one step.
  return (row: Wire): ServingRow[] => {
    const id = filledText(row[names.id]);
    // A missing type becomes the text "undefined", which is no supported type, so the row is
    // dropped.
    const servingType = String(row[names.type]);
    if (!id || !SUPPORTED_SERVING_TYPES.includes(servingType)) return [];
    const projectName = filledText(recordOf(row[names.project])[names.name]);
    const platformModel = filledText(recordOf(row[names.model])[names.name]);
    // A serving without a name goes by its id. Project and model are left out when empty, while
    // baseUrl stays as empty text, which tells toService that there is nothing to probe.
    return [
      {
        id,
        name: filledText(row[names.name]) ?? id,
        ...(projectName && { projectName }),
        baseUrl: filledText(recordOf(row[names.extra])[names.service]) ?? "",
        ...(platformModel && { platformModel }),
        servingType,
        status: String(row[names.status]),
      },
    ];
  };
}
