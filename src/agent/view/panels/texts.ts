/*
 * Holds the English and Chinese wording of the panels in the namespace "agent". Components look a
 * text up by its dotted path, so "chat.permissionAllowOnce" gives "Allow" in English.
 */
import { defineLocaleBundle } from "#ui/locale-bundle.ts";

/**
 * Both languages carry the same keys, so change them together. `DEFAULT_LABELS` in the permission
 * panel names some of them as plain strings. The projects' texts share this namespace and its
 * `workspace` group, with other keys.
 */
export const texts = defineLocaleBundle({
  ns: "agent",
  en: {
    workspace: {
      permissionTitle: "Permission required",
      submit: "Submit",
      next: "Next",
    },
    chat: {
      close: "Close",
      inputPlaceholder: "Enter your input",
      other: "Other",
      permissionAllowOnce: "Allow",
      permissionAllowAlways: "Always allow",
      permissionRejectOnce: "Reject",
      permissionRejectAlways: "Always reject",
      permissionMoreOptions: "More permission options",
      permissionSubagent: "Subagent",
      permissionScopeSubagent: "Always allow (this subagent)",
      permissionScopeSession: "Always allow (this session)",
    },
  },
  cn: {
    workspace: {
      permissionTitle: "权限确认",
      submit: "提交",
      next: "下一步",
    },
    chat: {
      close: "关闭",
      inputPlaceholder: "请输入",
      other: "其他",
      permissionAllowOnce: "允许",
      permissionAllowAlways: "始终允许",
      permissionRejectOnce: "拒绝",
      permissionRejectAlways: "始终拒绝",
      permissionMoreOptions: "更多授权选项",
      permissionSubagent: "子智能体",
      permissionScopeSubagent: "始终允许(仅此子智能体)",
      permissionScopeSession: "始终允许(当前会话)",
    },
  },
});
