import { filledText, type Wire } from "../core/values.ts";
import type { CloudField, VantrelContext } from "./context.ts";
import type { CloudExecutor } from "./executor.ts";

/** Where something is to be done, where it shouldn't be the working context. */
export interface CloudScope {
  workspaceId?: string;
  projectId?: string;
  logicComputeGroupId?: string;
}

/** What the services of the cloud edition share. They keep nothing of their own. */
export abstract class CloudService {
  readonly executor: CloudExecutor;
  readonly context: VantrelContext;

  constructor(executor: CloudExecutor, context: VantrelContext) {
    this.executor = executor;
    this.context = context;
  }

  requireScope(field: CloudField, explicit?: unknown): string {
    const value = filledText(explicit) ?? filledText(this.context[field]);
    if (value) return value;
    throw this.context.missing(field, `${field} 缺失；请显式传入，或先使用 context_build 构建 Cloud Context`);
  }

  /** Where something new belongs. */
  place({ workspaceId, projectId }: CloudScope) {
    return {
      workspace_id: this.requireScope("workspaceId", workspaceId),
      project_id: this.requireScope("projectId", projectId),
    };
  }

  async currentUserId(): Promise<string> {
    const user = await this.executor.execute("usersGetCurrent");
    const id = user?.user_id ?? user?.id;
    if (typeof id !== "string" || !id) throw new Error("当前用户响应中缺少 user_id");
    return id;
  }
}

/** The new object's id, or a failure that says the object may exist all the same. */
export function createdId(answer: Wire | undefined, key: string, message: string): string {
  const id = answer?.[key];
  if (typeof id !== "string" || !id.trim()) throw new Error(message);
  return id;
}

/** A change that holds nothing is a mistake of the caller's. */
export function requireChange(changes: object, message: string): void {
  if (Object.values(changes).every((value) => value === undefined)) throw new Error(message);
}
