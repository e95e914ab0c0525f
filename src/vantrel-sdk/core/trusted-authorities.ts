import { execFileSync } from "node:child_process";
import { getCACertificates, setDefaultCACertificates } from "node:tls";

const ZEL_CA_COMMON_NAME_PREFIX = "ZELCertificateAuthority";
const MACOS_SECURITY_PATH = "/usr/bin/security";
const KEYCHAIN_READ_TIMEOUT_MS = 2000;
const CERTIFICATE = /-----BEGIN CERTIFICATE-----[\s\S]*?-----END CERTIFICATE-----/g;

let isDone = false;

/**
 * Private platforms often have a certificate of their company's, which the system trusts and Node by itself doesn't. Holds
 * for all connections of the process that are opened later.
 */
export function trustSystemAuthorities(): void {
  if (isDone) return;
  isDone = true;
  const authorities = [...getCACertificates("default"), ...getCACertificates("system"), ...fromKeychain()];
  setDefaultCACertificates([...new Set(authorities)]);
}

/** On macOS some lie in the keychain that the system doesn't count among its own. */
function fromKeychain(): string[] {
  if (process.platform !== "darwin") return [];
  try {
    const found = execFileSync(
      MACOS_SECURITY_PATH,
      ["find-certificate", "-a", "-p", "-c", ZEL_CA_COMMON_NAME_PREFIX],
      { encoding: "utf8", stdio: ["ignore", "pipe", "ignore"], timeout: KEYCHAIN_READ_TIMEOUT_MS },
    );
    return found.match(CERTIFICATE) ?? [];
  } catch {
    return [];
  }
}
