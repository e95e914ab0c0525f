import { isRecord } from "../core/values.ts";

/**
 * Runs what follows a successful creation. When that fails, by time or otherwise, the failure says first which new thing
 * exists: whoever takes the creation for failed makes another one, and both are billed. What didn't arrive, or has an
 * unknown outcome, was only a question about it.
 */
export async function afterCreation<T>(createdId: string, follow: () => Promise<T>): Promise<T> {
  try {
    return await follow();
  } catch (error) {
    if (!(error instanceof Error)) throw error;
    const { details } = error as { details?: unknown };
    const { outcome_unknown: _, ...known } = isRecord(details) ? details : { cause: details };
    throw Object.assign(error, {
      message: `${createdId} 已创建成功，请勿重复创建；之后的查询或等待失败：${error.message}`,
      details: { ...known, created_id: createdId, already_created: true },
    });
  }
}
