export interface PreviewProps {
  /** Below the folder of the files in scope. */
  path: string;
  /** What an agent that is writing the file has put into it so far; null while it hasn't told yet. */
  text?: string | null;
}
