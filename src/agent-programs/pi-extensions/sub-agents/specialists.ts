import { globSync, readFileSync } from "node:fs";
import { basename, join } from "node:path";
import { parseFrontmatter } from "@earendil-works/pi-coding-agent";

export interface Specialist {
  name: string;
  description: string;
  instructions: string;
  /** Absent means all. */
  tools?: string[];
}

/** The files are written for several agents, whose tools have other names. */
const TOOL_NAMES: Record<string, string> = { glob: "find", multiedit: "edit" };

/** One Markdown file each; where two have the same name, the first folder's counts. */
export function readSpecialists(folders: string[]): Specialist[] {
  const specialists = new Map<string, Specialist>();
  for (const file of folders.flatMap((folder) =>
    globSync("*.md", { cwd: folder }).map((name) => join(folder, name)),
  )) {
    try {
      const { frontmatter, body } = parseFrontmatter<Record<string, string>>(readFileSync(file, "utf8"));
      const name = frontmatter.name ?? basename(file, ".md");
      if (specialists.has(name)) continue;
      specialists.set(name, {
        name,
        description: frontmatter.description ?? "",
        instructions: body.trim(),
        ...(frontmatter.tools && { tools: readTools(frontmatter.tools) }),
      });
    } catch (error) {
      console.error(`The specialist ${file} can't be read:`, error);
    }
  }
  return [...specialists.values()];
}

function readTools(list: string | string[]): string[] {
  return String(list)
    .split(",")
    .map((tool) => tool.trim().toLowerCase())
    .map((tool) => TOOL_NAMES[tool] ?? tool);
}
