/*
 * Holds the titles and bodies of the notifications in two languages under the same keys; each body
 * is nothing but the `query` value passed in with the translation.
 */
import { defineLocaleBundle } from "#ui/locale-bundle.ts";

export const texts = defineLocaleBundle({
  ns: "agent",
  en: {
    notification: {
      waitingApprovalTitle: "Approval needed",
      waitingApprovalBody: "{{query}}",
      doneTitle: "Task finished",
      doneBody: "{{query}}",
      failedTitle: "Task failed",
      failedBody: "{{query}}",
    },
  },
  cn: {
    notification: {
      waitingApprovalTitle: "需要您的批准",
      waitingApprovalBody: "{{query}}",
      doneTitle: "任务已完成",
      doneBody: "{{query}}",
      failedTitle: "任务失败",
      failedBody: "{{query}}",
    },
  },
});
