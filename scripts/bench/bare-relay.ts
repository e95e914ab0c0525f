/**
 * The barest way from an agent to a window: hands on what a program prints, line by line, as a stream of events. As
 * `bare-relay.ts speak` it is that program, and prints what time it is.
 */
import { spawn } from "node:child_process";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { createInterface } from "node:readline";
import { setTimeout as pause } from "node:timers/promises";

if (process.argv[2] === "speak") {
  for (let told = 0; told < Number(process.argv[3]); told++) {
    console.log(String(process.hrtime.bigint()));
    await pause(20);
  }
} else {
  const server = createServer((request, response) => {
    response.writeHead(200, { "Content-Type": "text/event-stream" });
    const count = request.url?.slice(1) ?? "";
    const child = spawn(process.execPath, [import.meta.filename, "speak", count], {
      stdio: ["ignore", "pipe", "inherit"],
    });
    createInterface(child.stdout)
      .on("line", (line) => response.write(`data: ${line}\n\n`))
      .on("close", () => response.end());
  });
  process.once("disconnect", () => process.exit());
  server.listen(0, "127.0.0.1", () => process.send?.((server.address() as AddressInfo).port));
}
