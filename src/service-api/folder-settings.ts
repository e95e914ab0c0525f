/** A file in a project that can make an agent start programs. */
export interface SettingsFile {
  path: string;
  /** Changes with what the file holds. */
  digest: string;
}
