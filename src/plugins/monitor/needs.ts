export interface MonitorNeeds {
  monitor?: MonitorRuntimePort;
}

export interface MonitorRuntimePort {
  /** Where a command of this conversation runs; undefined when there is no such conversation. */
  placeOf(conversationId: string): CommandPlace | undefined;
}

export interface CommandPlace {
  cwd: string;
  env: NodeJS.ProcessEnv;
  /** Ends everything that was started with these variables. */
  endLeftovers(): Promise<void>;
}
