/** What a session offers its user: options, modes and commands, kept up to date by what the agent says. */
import type {
  ConfigOption,
  ConfigOptionValue,
  SessionInfo,
  SlashCommand,
} from "#service-api/conversations.ts";

type Said = Record<string, unknown>;

const MODE_OPTION = "mode";

export class SessionOffer {
  /** Set for agents that know only modes, which are changed in a way of their own. */
  readonly hasOnlyModes: boolean;
  #options: ConfigOption[];
  #commands: SlashCommand[] = [];
  #commandsKnown = Promise.withResolvers<void>();

  constructor({ configOptions, modes }: Said) {
    this.hasOnlyModes = !Array.isArray(configOptions) && Boolean(modes);
    this.#options = this.hasOnlyModes ? [modeOption(modes as Said)] : readOptions(configOptions);
  }

  get info(): SessionInfo {
    return { configOptions: this.#options, slashCommands: this.#commands };
  }

  /** Settles when the agent has named its commands. */
  get commandsKnown(): Promise<void> {
    return this.#commandsKnown.promise;
  }

  get mode(): ConfigOption | undefined {
    return this.#options.find(({ id, category }) => category === MODE_OPTION || id === MODE_OPTION);
  }

  /** Whether the update was about the session itself. */
  take(update: Said): boolean {
    switch (update.sessionUpdate) {
      case "available_commands_update":
        this.#commands = records(update.availableCommands).map(({ name, description }) => ({
          name: String(name),
          description: String(description ?? ""),
        }));
        this.#commandsKnown.resolve();
        return true;
      case "config_option_update":
        this.setOptions(update.configOptions);
        return true;
      case "current_mode_update":
        if (this.mode) this.choose(this.mode.id, String(update.currentModeId));
        return true;
      default:
        return false;
    }
  }

  setOptions(configOptions: unknown): void {
    this.#options = readOptions(configOptions);
  }

  choose(id: string, value: string): void {
    this.#options = this.#options.map((option) =>
      option.id === id ? { ...option, currentValue: value } : option,
    );
  }
}

function readOptions(configOptions: unknown): ConfigOption[] {
  return records(configOptions)
    .filter(({ currentValue }) => typeof currentValue === "string")
    .map(({ id, category, currentValue, options }) => ({
      id: String(id),
      ...(typeof category === "string" && { category }),
      currentValue: String(currentValue),
      // They may come in groups, which the pages make by themselves.
      options: records(options)
        .flatMap((option) => (Array.isArray(option.options) ? records(option.options) : [option]))
        .map((option) => optionValue(option.value, option)),
    }));
}

function modeOption({ currentModeId, availableModes }: Said): ConfigOption {
  return {
    id: MODE_OPTION,
    category: MODE_OPTION,
    currentValue: String(currentModeId),
    options: records(availableModes).map((mode) => optionValue(mode.id, mode)),
  };
}

function optionValue(value: unknown, { name, description }: Said): ConfigOptionValue {
  return {
    value: String(value),
    ...(typeof name === "string" && { name }),
    ...(typeof description === "string" && { description }),
  };
}

function records(value: unknown): Said[] {
  return Array.isArray(value) ? value.filter((one) => one !== null && typeof one === "object") : [];
}
