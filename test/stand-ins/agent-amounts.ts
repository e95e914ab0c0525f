const UNITS: Record<string, number> = { ms: 1, s: 1000, B: 1, KB: 1024, MB: 1024 ** 2, GB: 1024 ** 3 };

/** Reads times such as "500ms" and "3s". */
export const milliseconds = amount;
/** Reads sizes such as "64KB" and "100MB". */
export const bytes = amount;

function amount(text: string): number {
  const [, number, unit] = /^(\d+)(\w+)$/.exec(text.trim()) ?? [];
  const factor = UNITS[unit ?? ""];
  if (!factor) throw new Error(`"${text}" is no amount`);
  return Number(number) * factor;
}
