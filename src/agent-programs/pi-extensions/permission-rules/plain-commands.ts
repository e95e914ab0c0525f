/** One program with its arguments, as the shell would pass them on. */
export interface PlainCommand {
  words: string[];
  /** A wildcard at the start of a word may turn into an option, by the name of some file. */
  mayGainOptions: boolean;
}

/** What separates commands, and the redirections that touch no file. */
const BETWEEN = /&&|\|\||[;|\n]|&(?!>)/y;
const HARMLESS =
  /[ \t]+|(?:(?<![^\s;|&])(?:\d|&)?>>? *\/dev\/null|(?<![^\s;|&])\d?>&\d|\d?< *\/dev\/null)(?=[\s;|&]|$)/y;
const WORD_PART = /'([^']*)'|"((?:[^"$`\\]|\\["$`\\])*)"|\\([^\n])|([\w./~@%+=:,^*?[\]!\u0080-\uffff-]+)/y;
const ESCAPED = /\\(["$`\\])/g;

/**
 * The commands of a shell text; none when anything in it could do more than its words show: variables, substitutions,
 * braces, redirections into files.
 */
export function plainCommands(text: string): PlainCommand[] | undefined {
  const commands: PlainCommand[] = [];
  let command: PlainCommand = { words: [], mayGainOptions: false };
  let at = 0;
  const take = (token: RegExp) => {
    token.lastIndex = at;
    const match = token.exec(text);
    if (match) at = token.lastIndex;
    return match;
  };
  while (at < text.length) {
    if (take(HARMLESS)) continue;
    if (take(BETWEEN)) {
      commands.push(command);
      command = { words: [], mayGainOptions: false };
      continue;
    }
    const start = at;
    let word = "";
    for (let part = take(WORD_PART); part; part = take(WORD_PART)) {
      const [, single, double, escaped, bare] = part;
      word += single ?? double?.replace(ESCAPED, "$1") ?? escaped ?? bare;
    }
    if (at === start) return undefined;
    command.words.push(word);
    command.mayGainOptions ||= /[*?[]/.test(text.charAt(start));
  }
  return [...commands, command].filter(({ words }) => words.length > 0);
}
