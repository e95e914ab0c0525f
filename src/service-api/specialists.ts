/** A helper that agents can hand a part of their work to. */
export interface Specialist {
  name: string;
  description?: string;
  model?: string;
  /** As its definition lists them. */
  tools?: string;
  enabled: boolean;
  /** Set on those that a plug-in brings; they are switched with it. */
  pluginId?: string;
}
