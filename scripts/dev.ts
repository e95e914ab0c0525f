/** Runs the program from its sources: pages change in the window as their files are saved. */
import { join } from "node:path";
import { createServer } from "vite";
import { withDisplay } from "./display.ts";
import { runToEnd } from "./run-to-end.ts";

const root = join(import.meta.dirname, "..");
const pages = await createServer({
  configFile: join(root, "vite.config.ts"),
  server: { host: "127.0.0.1", port: 0, strictPort: false },
});
await pages.listen();
const address = pages.resolvedUrls?.local[0];
if (!address) throw new Error("The page server has no address.");
console.log(`Pages: ${address}`);
process.exitCode = await withDisplay(join(root, "dist", "window.png"), (env) =>
  runToEnd(process.execPath, ["src/main/index.ts", ...process.argv.slice(2)], {
    ...env,
    ORVEK_DEV_SERVER_URL: address,
  }),
);
await pages.close();
