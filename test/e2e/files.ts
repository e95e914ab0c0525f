import type { Locator, Page } from "playwright-core";
import type { DesktopBridge } from "#bridge/desktop.ts";
import { createAcpApiClient } from "#service-client/client/acp-api-client.ts";

/** Makes the folder a project named "Reefs", shows its files in the sidebar, and answers how to find one there. */
export async function openFilesOf(page: Page, folder: string): Promise<(name: string) => Locator> {
  const baseUrl = await page.evaluate(async () => {
    const { desktop } = globalThis as unknown as { desktop: DesktopBridge };
    await desktop.whenServerReady();
    return desktop.apiBase;
  });
  await createAcpApiClient({ baseUrl }).createWorkspace({ name: "Reefs", path: folder });
  await page.reload();
  await page.getByRole("button", { name: "Reefs", exact: true }).hover();
  await page.getByRole("navigation", { name: "Projects" }).getByRole("button", { name: "Files" }).click();
  return (name) => page.getByRole("treeitem", { name, exact: true });
}
