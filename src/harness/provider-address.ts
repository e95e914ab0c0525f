/** Users give a provider's address with or without its version; agents differ in what they expect. */
export function versionedAddress(address: string): string {
  const bare = address.replace(/\/+$/, "");
  return bare.endsWith("/v1") ? bare : `${bare}/v1`;
}

export function unversionedAddress(address: string): string {
  return versionedAddress(address).replace(/\/v1$/, "");
}
