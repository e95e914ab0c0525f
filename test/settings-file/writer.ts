/** Writes its own counter into the settings until it is killed: `writer.ts <file> <key>`. */
import { updateSettingsFile } from "#settings-file/settings-file.ts";

const [path = "", key = ""] = process.argv.slice(2);
for (let count = 1; ; count++) {
  updateSettingsFile(path, (settings) => ({ ...settings, [key]: count }));
  process.stdout.write(`${count}\n`);
}
