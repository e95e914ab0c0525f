import { ServiceFailure } from "#harness-contract/failures.ts";

/** Some hundred kilobytes of a package can hold gigabytes of nothing. */
const LARGEST_CONTENT_BYTES = 200 * 1024 * 1024;
const MOST_FILES = 10_000;

/** Looks at everything in a skill before any of it is taken over, and fails at the first thing that mustn't be in one. */
export function contentGuard() {
  let bytes = 0;
  let files = 0;
  return (entry: { path: string; isLink: boolean; bytes: number }): void => {
    files++;
    bytes += entry.bytes;
    if (entry.isLink)
      throw new ServiceFailure(400, `The package holds a link: ${entry.path}`, {
        code: "skill_package_link",
        values: { path: entry.path },
      });
    if (bytes > LARGEST_CONTENT_BYTES || files > MOST_FILES)
      throw new ServiceFailure(413, "There is too much in the package.", { code: "skill_package_large" });
  };
}
