/** Runs the program from its sources: pages change in the window as their files are saved. */
import { once } from "node:events";
import { type AddressInfo, createServer as createTcpServer } from "node:net";
import { join } from "node:path";
import { createServer } from "vite";
import { withDisplay } from "./display.ts";
import { runToEnd } from "./run-to-end.ts";

const root = join(import.meta.dirname, "..");
const pages = await createServer({
  configFile: join(root, "vite.config.ts"),
  server: { host: "127.0.0.1", port: 0, strictPort: false },
});
// The page server would end this process before the program has ended.
process.removeAllListeners("SIGTERM");
await pages.listen();
const address = pages.resolvedUrls?.local[0];
if (!address) throw new Error("The page server has no address.");
console.log(`Pages: ${address}\nAll controls: ${address}controls.html`);
// Two runs side by side must not share a service.
const servicePort = process.env.ORVEK_SERVER_PORT ?? String(await freePort());
process.exitCode = await withDisplay(join(root, "dist", "window.png"), (env) =>
  runToEnd(process.execPath, ["src/main/index.ts", ...process.argv.slice(2)], {
    ...env,
    ORVEK_DEV_SERVER_URL: address,
    ORVEK_SERVER_PORT: servicePort,
  }),
);
await pages.close();

async function freePort(): Promise<number> {
  const server = createTcpServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  server.close();
  await once(server, "close");
  return port;
}
