import { isRecord } from "../core/values.ts";

/**
 * Runs what follows a successful creation. When that fails, by time or otherwise, the failure says which new thing exists:
 * whoever takes the creation for failed makes another one, and both are billed.
 */
export async function afterCreation<T>(createdId: string, follow: () => Promise<T>): Promise<T> {
  try {
    return await follow();
  } catch (error) {
    if (!(error instanceof Error)) throw error;
    const { details } = error as { details?: unknown };
    const known = isRecord(details) ? details : details === undefined ? {} : { cause: details };
    throw Object.assign(error, { details: { ...known, created_id: createdId, already_created: true } });
  }
}
