/** "1h 2m", "1m 5s", "42s"; empty for less than half a second. */
export function formatElapsed(milliseconds: number): string {
  // Rounded before it is split, so 59,600 ms gives 60 seconds and reads "1m 0s", not "60s".
  const seconds = Math.round(milliseconds / 1000);
  // NaN and infinite spans give an empty text too.
  if (!Number.isFinite(seconds) || seconds <= 0) return "";
  const [h, m, s] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60];
  if (h > 0) return `${h}h ${m}m`;
  return m > 0 ? `${m}m ${s}s` : `${s}s`;
}

/** "03-07 09:05" */
export function formatMessageTime(time: number): string {
  const date = new Date(time);
  // Months count from 0, hence the + 1; all parts are in local time.
  const [month, day, hours, minutes] = [
    date.getMonth() + 1,
    date.getDate(),
    date.getHours(),
    date.getMinutes(),
  ].map((part) => String(part).padStart(2, "0"));
  return `${month}-${day} ${hours}:${minutes}`;
}
