/*
 * Joins the Chinese texts into one object by namespace. `agent` is merged from two modules, and on
 * an equal top-level key `agentSettings` wins.
 */
import { agent } from "./cn/agent.ts";
import { agentSettings } from "./cn/agent-settings.ts";
import { desktop } from "./cn/desktop.ts";
import { file } from "./cn/file.ts";
import { harnessPresentation } from "./cn/harness-presentation.ts";
import { markdown } from "./cn/markdown.ts";
import { pdf } from "./cn/pdf.ts";
import { refine } from "./cn/refine.ts";
import { web } from "./cn/web.ts";

export const cn = {
  web,
  agent: { ...agent, ...agentSettings },
  file,
  markdown,
  pdf,
  refine,
  "harness-presentation": harnessPresentation,
  desktop,
};
