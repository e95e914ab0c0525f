import { CloudVantrelClient } from "#vantrel-sdk/cloud/client.ts";
import {
  CredentialStore,
  StoredCredentialProvider,
  type StoredCredentials,
} from "#vantrel-sdk/core/credentials.ts";
import { VantrelApiError } from "#vantrel-sdk/core/errors.ts";
import { renewCredentials, usableCredentials } from "#vantrel-sdk/core/renewal.ts";
import { SIGN_INS } from "#vantrel-sdk/edition.ts";
import { NotAuthorized } from "../failures.ts";

export interface VantrelAuthorization {
  credentials: StoredCredentials;
  /** Of the cloud edition: in whose name the user works. */
  tenantId?: string;
}

export type VantrelAuthorizations = ReturnType<typeof createAuthorizations>;

/** Says how to speak to the platform in the user's name, for calls that pass no client. */
export function createAuthorizations(credentialsPath?: string) {
  const provider = new StoredCredentialProvider(new CredentialStore(credentialsPath));

  async function renewing(work: () => Promise<StoredCredentials>): Promise<StoredCredentials> {
    try {
      return await work();
    } catch (cause) {
      throw new NotAuthorized("岚序未授权", { cause });
    }
  }

  return {
    /** A token that has run out is renewed first. */
    async read(): Promise<VantrelAuthorization> {
      const credentials = await renewing(async () => {
        const saved = await provider.get();
        return usableCredentials(saved, provider, SIGN_INS[saved.edition]);
      });
      if (credentials.edition === "private") return { credentials };
      try {
        const options = { credentialsPath, autoBuildContext: false };
        const { context } = await CloudVantrelClient.connect(credentials, provider, options);
        // It may have renewed the token by then.
        return { credentials: await provider.get(), ...(context.tenantId && { tenantId: context.tenantId }) };
      } catch (cause) {
        if (cause instanceof VantrelApiError && cause.statusCode === 401)
          throw new NotAuthorized("岚序未授权", { cause });
        throw cause;
      }
    },

    /** For a token that the platform refuses before its time. */
    async renew({ credentials, ...rest }: VantrelAuthorization): Promise<VantrelAuthorization> {
      const { access_token: refused, edition } = credentials;
      return {
        ...rest,
        credentials: await renewing(() => renewCredentials(provider, refused, SIGN_INS[edition])),
      };
    },
  };
}
