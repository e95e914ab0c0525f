/**
 * The remote platform on loopback, in both of its editions over one set of records: for tests, and with `--demo` for
 * people, at human speed. Sign in as "practice" with the password "practice", or by device code on its own page.
 *
 * - a thing whose name begins with "fail-" ends in its failure
 * - an address that holds "unreachable" can't be reached from there, a domain "taken-…" is taken
 * - POST /control/<name> with the arguments as a JSON list does what the handle's functions do: `failNext`, `decide`,
 *   `revokeAccess`, `withhold`
 *
 * Its addresses and its discovery answer come from the client's tables of operations. It shares nothing else with the
 * client: a mistake on both sides would cancel itself out.
 */
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import {
  createServer as createHttpServer,
  type IncomingMessage,
  type RequestListener,
  type Server,
  type ServerResponse,
} from "node:http";
import { createServer as createHttpsServer } from "node:https";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { setTimeout } from "node:timers/promises";
import { parseArgs } from "node:util";
import { ALL_CLOUD_OPERATIONS, type CloudRow } from "#vantrel-sdk/operations/cloud.ts";
import { PRIVATE_V2_SERVICE_OPERATIONS } from "#vantrel-sdk/operations/private.ts";
import { PLATFORM_INFO_PATH } from "#vantrel-sdk/operations/vocabulary.ts";
import { startModel } from "./model.ts";
import { type AccountOptions, Accounts, approvalPage } from "./platform/accounts.ts";
import { CLOUD_ANSWERS } from "./platform/cloud.ts";
import { fillForPeople } from "./platform/demo.ts";
import { FileTree } from "./platform/files.ts";
import { PRIVATE_ANSWERS } from "./platform/private.ts";
import { Records, Refusal, type Row } from "./platform/records.ts";
import { AgentRunner } from "./platform/runner.ts";
import type { Answer } from "./platform/verbs.ts";
import { WORLD, type World } from "./platform/world.ts";

/**
 * The edition decides how a call is recognised, which envelope its answer wears and which header
 * it must carry. The records behind both are the same.
 */
type Edition = "cloud" | "private";

/**
 * Left out, access tokens hold for 3600 seconds, device codes for 600, and refresh tokens rotate.
 */
export interface PlatformOptions extends Partial<AccountOptions> {
  /** How long each state of a job lasts; 0 passes them all at once. */
  stateMs?: number;
  /**
   * With 0 or nothing here the system picks a free port, and the returned address tells which.
   */
  cloudPort?: number;
  privatePort?: number;
  /** What users may choose from, where it shouldn't be the usual. */
  world?: Partial<World>;
  /** Of a model provider that answers for every running serving. */
  modelUrl?: string;
  /** Encrypted, with a certificate that nobody trusts. */
  https?: boolean;
}

/**
 * One fault is used up by one call. Its fields are looked at in the order `cutRequestAfter`,
 * `silent`, `delayMs`, `drop: "before"`, `status` or `body`, `drop: "after"`, and the first that
 * ends the call hides the later ones. `cutAfter` acts on whatever answer leaves through `send`.
 */
export interface Fault {
  /**
   * A status without a body answers with an empty one, a body without a status answers with 200.
   * Either way the operation itself isn't carried out.
   */
  status?: number;
  body?: string;
  contentType?: string;
  /** Closes the connection: before anything is done, or after it has been done. */
  drop?: "before" | "after";
  /** The connection ends after so many bytes of the answer, or of the request. */
  cutAfter?: number;
  /**
   * 0 closes the connection without reading any of the body.
   */
  cutRequestAfter?: number;
  /** The call is taken, and never answered. */
  silent?: boolean;
  /**
   * The delay ends nothing: afterwards the call goes on as usual, or into the fault's other
   * fields.
   */
  delayMs?: number;
}

/**
 * An entry is made once the whole request has been read, so a call ended by `cutRequestAfter`
 * leaves none.
 */
export interface HeardCall {
  edition: Edition;
  /** The operation's name, or service and action. */
  name: string;
  method: string;
  path: string;
  headers: IncomingMessage["headers"];
  /**
   * As the client spelt them: the private edition's change to snake case works on a copy.
   */
  fields: Row;
  /**
   * Starts as 200 and is set when an answer goes out through `send`, so a silent or dropped call
   * keeps the 200.
   */
  status: number;
}

export interface StandInPlatform {
  cloudUrl: string;
  privateUrl: string;
  records: Records;
  accounts: Accounts;
  files: FileTree;
  /** In the order in which they came. */
  calls: HeardCall[];
  /** How often an operation was called. */
  count(name: string): number;
  /**
   * Faults for one name queue up: two calls of this make the next two calls of that operation
   * fail, in the order given. An address that is no operation goes by its path, such as
   * "/discovery".
   */
  failNext(name: string, fault: Fault): void;
  /** Actions that the private edition doesn't offer: "train.StopJob". */
  withhold(...actions: string[]): void;
  /** Nobody answers at its addresses, until it comes back to them. */
  goAway(): Promise<void>;
  /**
   * Listens on the same ports as before, so addresses that a client has stored hold again.
   */
  comeBack(): Promise<void>;
  close(): Promise<void>;
}

/**
 * Starts two servers over one set of records, accounts, files, faults and calls, so what is
 * created through one edition can be seen through the other. It resolves once both are listening.
 */
export async function startPlatform(options: PlatformOptions = {}): Promise<StandInPlatform> {
  const { accessTokenSeconds = 3600, deviceCodeSeconds = 600, rotatesRefreshTokens = true } = options;
  const accounts = new Accounts({ accessTokenSeconds, deviceCodeSeconds, rotatesRefreshTokens });
  const records = new Records(options.stateMs ?? 0);
  const files = new FileTree();
  // A shallow merge: a list given in the options replaces the usual list as a whole.
  const world = { ...WORLD, ...options.world };
  const runner = new AgentRunner();
  const calls: HeardCall[] = [];
  const faults = new Map<string, Fault[]>();
  const withheld = new Set<string>();
  const scheme = options.https ? "https" : "http";

  // The order of the steps matters: faults come first, then addresses that need no sign-in, then
  // the token check, and last the operation itself.
  const serve = async (edition: Edition, request: IncomingMessage, response: ServerResponse) => {
    const origin = `${scheme}://${request.headers.host}`;
    const url = new URL(request.url ?? "/", origin);
    const { name, params } = routeOf(edition, request.method ?? "GET", url);
    // `shift` takes the fault out of its queue, so the client's next try meets the following fault
    // or none. The name is empty for addresses outside the operations, and then the path is the
    // key.
    const fault = faults.get(name || url.pathname)?.shift();
    // This has to come before the body is read, because `buffer` would wait for all of it.
    if (fault?.cutRequestAfter !== undefined) return cutRequest(request, fault.cutRequestAfter);
    const raw = await buffer(request);
    // The later source wins: a field in the body covers one of the same name in the path, and that
    // covers one in the query.
    const fields = { ...Object.fromEntries(url.searchParams), ...params, ...fieldsOf(request, raw) };
    const { method = "GET", headers } = request;
    const call: HeardCall = { edition, name, method, path: url.pathname, headers, fields, status: 200 };
    // Noted before the delay and the drops, so that a test can count calls that never got an
    // answer.
    calls.push(call);

    // The response stays open without a byte. It ends when the client gives up or the server's
    // connections are closed.
    if (fault?.silent) return;
    if (fault?.delayMs) await setTimeout(fault.delayMs);
    if (fault?.drop === "before") return void request.socket.destroy();
    const send = (status: number, body: unknown, type = "application/json") => {
      call.status = status;
      // Bytes and texts go out as they are, and everything else becomes JSON. A fault's body can
      // therefore be broken JSON on purpose.
      const content = Buffer.isBuffer(body)
        ? body
        : Buffer.from(typeof body === "string" ? body : JSON.stringify(body));
      const { length } = content;
      const head = {
        "content-type": type,
        "content-length": length,
        "x-request-id": `request-${calls.length}`,
      };
      response.writeHead(status, head);
      if (fault?.cutAfter === undefined) return void response.end(content);
      // The header has already promised the full length. With `cutAfter` 10 and an answer of 200
      // bytes, the client reads 10 and then loses the connection, which it can tell from a short
      // answer. The socket is destroyed in the callback because doing it sooner could lose those
      // 10 bytes as well.
      response.write(content.subarray(0, fault.cutAfter), () => request.socket.destroy());
    };
    if (fault?.status || fault?.body !== undefined)
      return send(fault.status ?? 200, fault.body ?? "", fault.contentType);

    if (url.pathname === PLATFORM_INFO_PATH)
      return send(200, {
        code: 0,
        data: { product: "vantrel", edition, server_version: "1.0.0" },
        message: "",
      });
    if (url.pathname === "/device") return serveApproval(accounts, method, fields, send);
    if (url.pathname.startsWith("/control/")) {
      // The body is parsed here and not in `fieldsOf`, since it is a list of arguments and not a
      // set of fields. An empty body means no arguments.
      control(url.pathname.slice("/control/".length), JSON.parse(String(raw) || "[]"));
      return send(200, {});
    }
    if (url.pathname === "/discovery") return serveDiscovery(request, response, send, withheld);
    // "/models/abc/v1/models" gives the id "abc" and the call "/v1/models". Without a match both
    // stay empty and the steps below are tried.
    const [, servingId, modelCall = ""] = /^\/models\/([^/]+)(\/v1\/.+)$/.exec(url.pathname) ?? [];
    if (servingId) {
      const serving = records.get("serving", servingId);
      // Model calls carry the value of a key record and not an access token, so they are checked
      // here, ahead of `userOf`.
      const isKnown = records.all("key").some(({ value }) => headers.authorization === `Bearer ${value}`);
      if (!isKnown) return send(401, { error: { message: "API Key 无效" } });
      if (serving?.status !== "RUNNING") return send(503, { error: { message: "模型未在运行" } });
      if (modelCall === "/v1/models")
        return send(200, { object: "list", data: [{ id: serving.name, object: "model" }] });
      const answer = await fetch(`${options.modelUrl}${modelCall}`, {
        method,
        headers: { authorization: headers.authorization ?? "" },
        body: raw,
      });
      // Status and content type are passed on and the body is piped through, so a streamed answer
      // arrives piece by piece.
      response.writeHead(answer.status, { "content-type": answer.headers.get("content-type") ?? "" });
      return void (await pipeline(answer.body ?? [], response));
    }
    const inRunner = /^\/runner\/[^/]+\/(.+)$/.exec(url.pathname)?.[1];
    if (inRunner) return serveRunner(runner, method, inRunner, fields, send);
    const exchange = /^\/api\/v1\/(nologin|public)\/auth\/([\w-]+)$/.exec(url.pathname);
    // The cloud edition takes sign-ins under "nologin", the private one under "public". The wrong
    // one of the two falls through to the token check below. The exchange itself must come before
    // that check, as its caller has no token yet.
    if (exchange && (exchange[1] === "nologin") === (edition === "cloud")) {
      const grant = accounts.grant(exchange[2] ?? "", fields, origin);
      return "data" in grant
        ? send(200, { code: 0, data: grant.data, message: "" })
        : send(grant.status, { code: grant.code, data: null, message: grant.message });
    }

    // A refusal wears the envelope of its edition: `code` and `message` for the cloud,
    // `ResponseMetadata.Error` for the private one.
    const refuse = (status: number, code: string | number, message: string) =>
      edition === "cloud"
        ? send(status, { code, data: null, message })
        : send(status, {
            ResponseMetadata: { ...metadataOf(name), Error: { Code: code, Message: message } },
          });
    // Checked before the name, so an unknown address without a valid token is answered with 401
    // and not with 404.
    const user = accounts.userOf(headers.authorization);
    if (!user) return refuse(401, "Unauthorized", "登录已失效");
    if (!name) return refuse(404, "NotFound", `没有 ${method} ${url.pathname}`);
    if (edition === "cloud" && headers["vantrel-api"] !== "true")
      return refuse(400, "BadClient", "缺少 vantrel-api");
    if (edition === "private" && !headers["x-vantrel-client-source"])
      return refuse(400, "BadClient", "缺少 X-Vantrel-Client-Source");
    try {
      const isPrivate = edition === "private";
      // The answers know one spelling. The private edition's `JobId` becomes `job_id` on the way
      // in, and the names in the result are turned back on the way out.
      const sent = isPrivate ? (respelt(fields, toSnake) as Row) : fields;
      const answerTo: Answer = ANSWERS[name] ?? unknownHere;
      const answer = (await answerTo({ fields: sent, records, files, world, user, origin, isPrivate })) ?? {};
      // By now the records have changed, so a client that simply tries again meets its own earlier
      // work.
      if (fault?.drop === "after") return void request.socket.destroy();
      if (Buffer.isBuffer(answer)) return send(200, answer, "application/octet-stream");
      if (!isPrivate) return send(200, { code: 0, data: answer, message: "" });
      send(200, { ResponseMetadata: metadataOf(name), Result: respelt(answer, toPascal) });
    } catch (error) {
      // A refusal is a regular answer. Any other error goes on to the catch around `serve`, which
      // destroys the response.
      if (!(error instanceof Refusal)) throw error;
      refuse(error.status, error.code, error.message);
    }
  };

  const handle = {
    records,
    accounts,
    files,
    calls,
    count: (name: string) => calls.filter((call) => call.name === name).length,
    // Puts a new list in place with the fault at its end, so earlier faults for the name are spent
    // first.
    failNext: (name: string, fault: Fault) => void faults.set(name, [...(faults.get(name) ?? []), fault]),
    withhold: (...actions: string[]) => {
      for (const action of actions) withheld.add(action);
    },
  };
  // The same functions for a caller in another process. A name that isn't in the table does
  // nothing.
  const control = (name: string, args: never[]) => {
    const steps: Record<string, (...args: never[]) => unknown> = {
      failNext: handle.failNext,
      withhold: handle.withhold,
      decide: (code: string, state: "approved" | "denied") => accounts.decide(code, state),
      revokeAccess: () => accounts.revokeAccess(),
    };
    steps[name]?.(...args);
  };

  // One file holds both the private key and the certificate, hence its use for `key` and `cert`.
  const secret = readFileSync(join(import.meta.dirname, "platform", "untrusted.pem"));
  const createServer = (listener: RequestListener): Server =>
    options.https ? createHttpsServer({ key: secret, cert: secret }, listener) : createHttpServer(listener);
  // The cloud comes first and the private edition second. The wished ports, the addresses and
  // `comeBack` all rely on this order.
  const servers = (["cloud", "private"] as const).map((edition) =>
    createServer((request, response) => {
      // Nobody awaits `serve`, so its failures must be caught here or they would count as
      // unhandled rejections.
      serve(edition, request, response).catch((error) => {
        // A client that breaks off isn't our fault.
        if (!request.destroyed) console.error(error);
        response.destroy();
      });
    }),
  );
  const wishes = [options.cloudPort, options.privatePort];
  const [cloudUrl = "", privateUrl = ""] = await Promise.all(
    servers.map((server, index) => listen(server, scheme, wishes[index])),
  );
  const goAway = async () => void (await Promise.all(servers.map(stopServer)));
  const comeBack = async () => {
    // Read from the addresses and not from the options, where the port may have been 0.
    const ports = [cloudUrl, privateUrl].map((url) => Number(new URL(url).port));
    await Promise.all(servers.map((server, index) => listen(server, scheme, ports[index])));
  };
  return { ...handle, cloudUrl, privateUrl, goAway, comeBack, close: goAway };
}

/**
 * Rejects if the server can't listen, for instance on a port that is in use. The port is read back
 * afterwards because 0 lets the system choose.
 */
async function listen(server: Server, scheme: string, port = 0): Promise<string> {
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject).listen(port, "127.0.0.1", resolve);
  });
  return `${scheme}://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/**
 * `close` stops new connections but waits for the open ones, and a silent call would hold it up
 * for as long as its client waits. Closing all connections right after it lets the callback come.
 * The callback's error is ignored, so stopping a stopped server resolves too.
 */
function stopServer(server: Server): Promise<void> {
  return new Promise((resolve) => {
    server.close(() => resolve());
    server.closeAllConnections();
  });
}

/**
 * One table can serve both editions because private names hold a dot between service and action,
 * as in "train.StopJob".
 */
const ANSWERS: Record<string, Answer | undefined> = { ...CLOUD_ANSWERS, ...PRIVATE_ANSWERS };

const unknownHere: Answer = () => {
  throw new Refusal(501, "NotHere", "这个练习平台还不会这个操作");
};

const CLOUD_ROUTES = Object.entries(ALL_CLOUD_OPERATIONS).map(([name, row]) => {
  const [method, path]: CloudRow = row;
  // "/jobs/{id}/" becomes "/jobs/(?<id>[^/]+)": the place turns into a named group that ends at
  // the next slash. The slash at the end is cut off here and made optional in the pattern.
  const source = path.replace(/\/$/, "").replace(/\{(\w+)\}/g, "(?<$1>[^/]+)");
  return { name, method, pattern: new RegExp(`^${source}/?$`), isExact: !path.includes("{") };
});

/** A fixed address wins over one with a place for an id. */
function routeOf(edition: Edition, method: string, url: URL): { name: string; params: Row } {
  if (edition === "private") {
    const action = url.searchParams.get("Action");
    // Private operations of a service share a path, and `Action` in the query tells them apart.
    // For "log" the path alone is enough. An empty name means that nothing was found.
    const known = PRIVATE_V2_SERVICE_OPERATIONS.find(
      (operation) =>
        operation.path === url.pathname && (operation.action === action || operation.service === "log"),
    );
    return { name: known ? `${known.service}.${known.action}` : "", params: {} };
  }
  const routes = CLOUD_ROUTES.filter((route) => route.method === method && route.pattern.test(url.pathname));
  // "/jobs/list" would fit both itself and "/jobs/{id}", where "list" would pass for an id.
  const route = routes.find(({ isExact }) => isExact) ?? routes[0];
  const params = route?.pattern.exec(url.pathname)?.groups ?? {};
  // `pathname` keeps its percent signs, so an id sent as "a%2Fb" passes as one segment and becomes
  // "a/b" only here.
  const decoded = Object.entries(params).map(([name, value]) => [name, decodeURIComponent(value)]);
  return { name: route?.name ?? "", params: Object.fromEntries(decoded) };
}

/**
 * Counts whole pieces as they arrive: with a limit of 10 and pieces of 6 and 8 bytes it stops
 * after 14.
 */
async function cutRequest(request: IncomingMessage, bytes: number): Promise<void> {
  let read = 0;
  if (bytes > 0) {
    for await (const piece of request) {
      read += piece.length;
      if (read >= bytes) break;
    }
  }
  request.socket.destroy();
}

function fieldsOf(request: IncomingMessage, raw: Buffer): Row {
  const type = request.headers["content-type"] ?? "";
  // Must come before the JSON branch, since parsing an empty text throws.
  if (raw.length === 0) return {};
  if (type.includes("json")) return request.url?.startsWith("/control/") ? {} : JSON.parse(String(raw));
  if (type.includes("urlencoded")) return Object.fromEntries(new URLSearchParams(String(raw)));
  return formFields(raw, /boundary=([^;]+)/.exec(type)?.[1] ?? "");
}

/** Texts as texts, files as their bytes. */
function formFields(raw: Buffer, boundary: string): Row {
  const fields: Row = {};
  // Each part lies between one mark and the next. The search runs on bytes, because turning a file
  // into text first could damage it.
  const mark = Buffer.from(`--${boundary}`);
  for (let start = raw.indexOf(mark); start >= 0; ) {
    const end = raw.indexOf(mark, start + mark.length);
    // The closing mark has no other after it, which ends the loop.
    if (end < 0) break;
    const head = raw.indexOf("\r\n\r\n", start);
    const [, name = "", file] =
      /name="([^"]*)"(?:; filename="([^"]*)")?/.exec(raw.toString("utf8", start, head)) ?? [];
    // Skips the 4 bytes of the blank line after the part's headers, and leaves out the line break
    // of 2 bytes that belongs to the next mark.
    const content = raw.subarray(head + 4, end - 2);
    fields[name] = file === undefined ? String(content) : content;
    start = end;
  }
  return fields;
}

type Send = (status: number, body: unknown, type?: string) => void;

function serveApproval(accounts: Accounts, method: string, fields: Row, send: Send): void {
  const code = String(fields.user_code ?? "");
  if (method !== "POST") {
    send(200, approvalPage(code), "text/html; charset=utf-8");
    return;
  }
  // Whatever isn't exactly "approved" counts as a denial.
  const decision = fields.decision === "approved" ? "approved" : "denied";
  const isKnown = accounts.decide(code, decision);
  const told = isKnown ? { approved: "已允许，可以关闭此页面", denied: "已拒绝" }[decision] : "代码无效";
  send(200, approvalPage(code, told), "text/html; charset=utf-8");
}

/** Outside the platform's own API: no envelope, and nothing says who asks. */
function serveRunner(runner: AgentRunner, method: string, path: string, fields: Row, send: Send): void {
  try {
    send(200, runner.answer(method, path, fields));
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    send(error.status, { message: error.message, error_code: error.code });
  }
}

function serveDiscovery(
  request: IncomingMessage,
  response: ServerResponse,
  send: Send,
  withheld: ReadonlySet<string>,
): void {
  // One entry for each service, with the path of its first operation. Withheld actions drop out of
  // the list, while their service stays even if nothing is left in it.
  const services = Map.groupBy(PRIVATE_V2_SERVICE_OPERATIONS, ({ service }) => service);
  const body = JSON.stringify({
    ResponseMetadata: { Action: "DescribeCommandTree" },
    Result: {
      Version: "1",
      Services: [...services].map(([name, operations]) => ({
        Name: name,
        Path: operations[0]?.path,
        Description: name,
        Actions: operations
          .filter(({ action }) => !withheld.has(`${name}.${action}`))
          .map(({ action }) => ({ Name: action, Description: action, Parameters: null })),
      })),
    },
  });
  // The tag is a digest of the answer, so withholding an action changes it and a client's stored
  // copy no longer matches. Otherwise the client gets 304 without a body.
  const tag = `"${createHash("sha1").update(body).digest("hex")}"`;
  response.setHeader("etag", tag);
  if (request.headers["if-none-match"] === tag) return void response.writeHead(304).end();
  send(200, body);
}

function metadataOf(name: string) {
  // "train.StopJob" gives the service "train" and the action "StopJob". With an empty name the
  // action is undefined, and JSON leaves it out.
  const [service, action] = name.split(".");
  return { Action: action, Service: service, RequestId: "request" };
}

/**
 * Respells the names of fields at every depth, also inside lists, and leaves the values alone:
 * with `toPascal`, `{ job_id: "a_b" }` becomes `{ JobId: "a_b" }`.
 */
function respelt(value: unknown, spell: (name: string) => string): unknown {
  if (Array.isArray(value)) return value.map((item) => respelt(item, spell));
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [spell(name), respelt(part, spell)]));
}

function toSnake(name: string): string {
  // The lookbehind spares the first letter, so both `JobId` and `jobId` give `job_id`.
  return name.replace(/(?<!^)[A-Z]/g, (letter) => `_${letter}`).toLowerCase();
}

function toPascal(name: string): string {
  // The underscore is part of the match and disappears with it: `page_size` gives `PageSize`.
  return name.replace(/(?:^|_)(\w)/g, (_, letter: string) => letter.toUpperCase());
}

// Runs when the module is started as a program, not when a test imports it.
if (import.meta.main) {
  const { values } = parseArgs({
    options: {
      demo: { type: "boolean" },
      "cloud-port": { type: "string" },
      "private-port": { type: "string" },
    },
  });
  const { cloudUrl, privateUrl, records } = await startPlatform({
    modelUrl: values.demo ? (await startModel()).url : undefined,
    stateMs: values.demo ? 2000 : 0,
    cloudPort: Number(values["cloud-port"] ?? 0),
    privatePort: Number(values["private-port"] ?? 0),
  });
  if (values.demo) fillForPeople(records);
  // Whoever has started it may go without a word.
  process.once("disconnect", () => process.exit());
  // There is a `send` only when a parent process has opened a channel. The parent gets the cloud
  // address this way and needn't read the output.
  process.send?.(cloudUrl);
  console.log(`cloud edition:   ${cloudUrl}\nprivate edition: ${privateUrl}`);
}
