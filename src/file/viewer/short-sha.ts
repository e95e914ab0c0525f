const SHORT_LENGTH = 7;

/** Enough to tell a commit from the others of its repository. */
export function shortSha(sha: string): string {
  return sha.slice(0, SHORT_LENGTH);
}
