/** Starts an agent that ignores every request to end, tells who is running, and leaves it to whoever kills this. */
import { createBench, say } from "./runner-bench.ts";

const [orvekDir = ""] = process.argv.slice(2);
const bench = createBench({ orvekDir });
const { session, heard } = await bench.open(bench.standIn("--stubborn"));
await say(session, "show pid", "say \\n", "child");
console.log(JSON.stringify({ home: bench.home, pids: heard.text.split("\n").map(Number) }));
