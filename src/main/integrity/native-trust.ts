/** The operating systems' own signatures, where the program ships with them. */
import { execFile } from "node:child_process";
import { dirname } from "node:path";
import { promisify } from "node:util";
import type { NativeTrust } from "./manifest.ts";

const NATIVE_TRUST_VERIFICATION_TIMEOUT_MS = 30_000;
const run = promisify(execFile);

/**
 * Paths arrive through the environment, so quotes or dollar signs in them are never read as
 * script. Errors stop the script, which makes the process fail and the promise reject.
 * PowerShell's own dollar signs survive this template as long as no opening brace follows one
 * directly.
 */
const POWERSHELL_AUTHENTICODE_SCRIPT = `
$ErrorActionPreference = 'Stop'
if (-not $env:ORVEK_AUTHENTICODE_APP) { throw 'missing Authenticode application path' }
$app = Get-AuthenticodeSignature -LiteralPath $env:ORVEK_AUTHENTICODE_APP
if ($app.Status -ne 'Valid' -or -not $app.SignerCertificate) { throw 'application signature is not valid' }
if ($env:ORVEK_AUTHENTICODE_VERIFY_RESOURCES -eq '1') {
  if (-not $env:ORVEK_AUTHENTICODE_RESOURCES) { throw 'missing Authenticode resource path' }
  foreach ($folder in 'runtime-deps', 'native') {
    $place = Join-Path $env:ORVEK_AUTHENTICODE_RESOURCES $folder
    foreach ($file in Get-ChildItem -LiteralPath $place -Recurse -File -Force) {
      if ($file.Extension -cnotin '.exe', '.dll', '.node') { continue }
      $signature = Get-AuthenticodeSignature -LiteralPath $file.FullName
      if ($signature.Status -ne 'Valid' -or
          $signature.SignerCertificate.Thumbprint -ne $app.SignerCertificate.Thumbprint) {
        throw "invalid native resource signature: $($file.FullName)"
      }
    }
  }
}
`;

/**
 * Resolves without a value when the signatures hold, and rejects when a check fails or outlasts
 * the timeout. With "hash" it runs nothing. The last parameter matters for "authenticode" alone.
 */
export async function verifyNativeTrust(
  nativeTrust: NativeTrust,
  appExecutable: string,
  resourceRoot: string,
  verifyResources = false,
): Promise<void> {
  const timeout = NATIVE_TRUST_VERIFICATION_TIMEOUT_MS;
  if (nativeTrust === "codesign") {
    // Three levels up from the executable: "X.app/Contents/MacOS/x" gives "X.app".
    const bundle = dirname(dirname(dirname(appExecutable)));
    await run("/usr/bin/codesign", ["--verify", "--deep", "--strict", bundle], { timeout });
  } else if (nativeTrust === "authenticode") {
    // The given environment replaces the inherited one, so the current variables are copied in
    // first.
    const env = {
      ...process.env,
      ORVEK_AUTHENTICODE_APP: appExecutable,
      ORVEK_AUTHENTICODE_RESOURCES: resourceRoot,
      ORVEK_AUTHENTICODE_VERIFY_RESOURCES: verifyResources ? "1" : "0",
    };
    const args = ["-NoProfile", "-NonInteractive", "-Command", POWERSHELL_AUTHENTICODE_SCRIPT];
    await run("powershell.exe", args, { env, timeout });
  }
}
