import { readFile } from "node:fs/promises";
import type { Socket } from "node:net";

const SUPERUSER = 0;
const LIST_TRIES = 3;

const answers = new WeakMap<Socket, Promise<boolean>>();

/**
 * Whether the other end of a connection within this machine belongs to the user for whom this process runs. Every user of
 * the machine can reach its ports.
 */
export function isOwnUser(socket: Socket): Promise<boolean> {
  const answer = answers.get(socket) ?? askSystem(socket);
  answers.set(socket, answer);
  return answer;
}

/** Linux lists every connection with the user who holds it; other systems don't tell. */
async function askSystem(socket: Socket): Promise<boolean> {
  // The list changes while it is read, and then can lack a connection that stands.
  for (let tries = 0; tries < LIST_TRIES; tries++) {
    const user = await userAtOtherEnd(socket);
    if (user !== "unlisted") return user === "untold" || [process.getuid?.(), SUPERUSER].includes(user);
  }
  return false;
}

async function userAtOtherEnd(socket: Socket): Promise<number | "untold" | "unlisted"> {
  const from = place(socket.remoteAddress, socket.remotePort);
  const to = place(socket.localAddress, socket.localPort);
  // Behind the two ends stand four numbers that say nothing here, then the user, and at last the connection's own number.
  const line = new RegExp(`${from} [\\dA-F]*${to}(?: +\\S+){4} +(\\d+) +\\d+ +(\\d+) `);
  const connections = await readFile("/proc/net/tcp", "latin1").catch(() => undefined);
  if (connections === undefined) return "untold";
  // Some clients speak the old protocol through the new one.
  const found =
    line.exec(connections) ?? line.exec(await readFile("/proc/net/tcp6", "latin1").catch(() => ""));
  const [, user, number] = found ?? [];
  // Whoever hangs up at once leaves a connection without a number, which counts as the superuser's.
  return number === undefined || number === "0" ? "unlisted" : Number(user);
}

/** As the list has it: the address's bytes from the last to the first. */
function place(address = "", port = 0): string {
  const bytes = address.split(".").map(Number).reverse();
  return `${Buffer.from(bytes).toString("hex")}:${port.toString(16).padStart(4, "0")}`.toUpperCase();
}
