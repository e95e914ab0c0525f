import type { ElicitationAnswer } from "#harness/tool-servers/user-form.ts";

export interface QuestionNeeds {
  question?: QuestionRuntimePort;
}

export interface QuestionRuntimePort {
  /** Shows the form in the conversation; null when there is no such conversation. */
  createExternalElicitation(
    conversationId: string,
    title: string,
    requestedSchema: Record<string, unknown>,
  ): { requestId: string; answer: Promise<ElicitationAnswer> } | null;
  /** Withdraws the form. */
  respondElicitation(conversationId: string, requestId: string, action: "cancel"): void;
}
