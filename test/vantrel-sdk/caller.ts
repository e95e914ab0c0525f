/** A program of the user's that never stops asking the cloud edition. Its argument is the credential file. */
import { ToolClientProvider } from "#vantrel-sdk/tool-client-provider.ts";

const provider = new ToolClientProvider({ credentialsPath: process.argv[2] });
for (;;) {
  try {
    const { users } = await provider.getCloudClient();
    await Promise.all([users.getCurrent({ refresh: true }), users.getCurrent({ refresh: true })]);
    process.send?.("answered");
  } catch (error) {
    process.send?.(String(error));
  }
}
