/** What passes between Claude Code's program and its adapter, one message a line. The two agree on its form. */
// biome-ignore lint/suspicious/noExplicitAny: Only the outside programs know all of it.
export type Message = Record<string, any>;

export interface RecordedMessage {
  from: "adapter" | "program";
  message: Message;
}
