/*
 * Joins the English texts under the same namespaces as the Chinese object. The merge in `agent` is
 * shallow: a key in `agentSettings` replaces its namesake whole.
 */
import { agent } from "./en/agent.ts";
import { agentSettings } from "./en/agent-settings.ts";
import { desktop } from "./en/desktop.ts";
import { file } from "./en/file.ts";
import { harnessPresentation } from "./en/harness-presentation.ts";
import { markdown } from "./en/markdown.ts";
import { pdf } from "./en/pdf.ts";
import { refine } from "./en/refine.ts";
import { web } from "./en/web.ts";

export const en = {
  web,
  agent: { ...agent, ...agentSettings },
  file,
  markdown,
  pdf,
  refine,
  "harness-presentation": harnessPresentation,
  desktop,
};
