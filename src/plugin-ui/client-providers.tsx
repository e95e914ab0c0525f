import type { ReactNode } from "react";
import { useAppConfig } from "#service-client/app-config.tsx";
import type { ClientProviderProps } from "./plugin-ui.ts";
import { pluginUiRegistry } from "./registry.ts";

/** Gives the screens of all plug-ins what they share among themselves, the first plug-in outermost. */
export function PluginClientProviders({
  baseUrl,
  host,
  children,
}: Pick<ClientProviderProps, "baseUrl" | "host"> & { children: ReactNode }) {
  const { pluginPolicies = {} } = useAppConfig();
  return pluginUiRegistry.list("clientProvider").reduceRight(
    (inner, { pluginId, Provider }) => (
      <Provider key={pluginId} baseUrl={baseUrl} host={host} policy={pluginPolicies[pluginId]}>
        {inner}
      </Provider>
    ),
    children,
  );
}
