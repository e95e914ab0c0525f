/*
 * Holds the words about plug-ins in English and Chinese, as two bundles under different
 * namespaces. Code finds a text by namespace and path: useTellSkipped reads
 * "plugin.detail.skippedTitle" from "harness-presentation", and usePlugins reads
 * "plugin.error.bundleInstallFailed" from "agent". A key that is moved or renamed must therefore
 * change in both languages and in the code that asks for it. These are the shared words only; a
 * plug-in's own name and description come from its own namespace, see pluginNamespace.
 */
import { defineLocaleBundle } from "#ui/locale-bundle.ts";

/**
 * Both languages have the same keys and the same placeholders in double braces; a placeholder
 * renamed in one would no longer be filled there. Some texts are pieces of a sentence: `clause`
 * holds fragments without capital or full stop, since `hint` supplies both. With the `cli` clause
 * alone it reads "The connector runs platform actions via its CLI." `skippedTitle` ends with a
 * colon because useTellSkipped puts the names of the skills after it, as in "…(your own skills
 * win): a, b". The keys of `status` are in camel case while pluginStatusOf answers with hyphens,
 * so "not-installed" has to be mapped to `notInstalled`.
 */
export const texts = defineLocaleBundle({
  ns: "harness-presentation",
  en: {
    plugin: {
      status: {
        notInstalled: "Not installed",
        builtIn: "Built-in",
        needsAuth: "Needs auth",
        ready: "Connected",
      },
      wizard: {
        steps: {
          install: "Install",
          configure: "Configure credentials",
          login: "Login",
          authorize: "Authorize",
          verify: "Connected",
        },
        install: {
          title: "Connect components",
          pending: "Pending",
          installed: "Installed",
          download: "Download",
          recheck: "Downloaded",
          notDetected: "CLI still not detected — install it, then try again.",
          install: "Install",
          installing: "Installing…",
          done: "Installed",
          back: "Back",
          next: "Next",
        },
        verifyDone: "{{name}} connected",
        verifyReady: "{{caps}} are ready — available in your sessions once enabled.",
        connected: {
          summary: "{{caps}} installed",
          summaryWithUser: "hi, {{user}}, {{caps}} installed",
          hint: "The connector {{clauses}}.",
          clause: {
            cli: "runs platform actions via its CLI",
            skill: "understands resources via its Skill",
            specialist: "brings in dispatchable specialists",
            mcp: "calls tools via MCP",
            model: "brings the platform's running inference servings in as selectable models",
          },
        },
        close: "Done",
        openLink: "Open link",
        copyLink: "Copy link",
        done: "Authorization complete",
        cancel: "Cancel",
        retry: "Retry",
        remove: "Remove",
        removing: "Removing…",
        removed: "Removed",
      },
      detail: {
        skippedTitle: "These skills were not synced due to name conflicts (your own skills win):",
      },
      artifacts: {
        title: "Artifacts",
      },
      askQuestions: {
        asking: "Asking user",
        asked: "Asked user",
        questionLabel: "Question {{n}}",
        userReply: "User reply",
        noReply: "No reply",
        usedRecommended: "Used recommended",
      },
    },
  },
  cn: {
    plugin: {
      status: {
        notInstalled: "未安装",
        builtIn: "内置",
        needsAuth: "待授权",
        ready: "已连接",
      },
      wizard: {
        steps: {
          install: "安装",
          configure: "配置凭证",
          login: "登录",
          authorize: "授权",
          verify: "已连接",
        },
        install: {
          title: "连接组件",
          pending: "待安装",
          installed: "已安装",
          download: "下载",
          recheck: "已下载",
          notDetected: "仍未检测到命令行工具，请安装后重试。",
          install: "安装",
          installing: "安装中…",
          done: "已安装",
          back: "上一步",
          next: "下一步",
        },
        verifyDone: "{{name}} 已连接",
        verifyReady: "{{caps}} 已就绪，启用后即可在会话中使用。",
        connected: {
          summary: "已安装 {{caps}}",
          summaryWithUser: "你好，{{user}}，已安装 {{caps}}",
          hint: "该连接器{{clauses}}。",
          clause: {
            cli: "通过命令行工具执行平台操作",
            skill: "通过技能理解平台资源",
            specialist: "带来可调度的专家",
            mcp: "通过 MCP 调用工具",
            model: "将平台上运行中的推理服务作为可选模型接入",
          },
        },
        close: "完成",
        openLink: "打开链接",
        copyLink: "复制链接",
        done: "授权完成",
        cancel: "取消",
        retry: "重试",
        remove: "移除",
        removing: "正在移除…",
        removed: "已移除",
      },
      detail: {
        skippedTitle: "以下技能因名称冲突未同步（以你自己的技能为准）：",
      },
      artifacts: {
        title: "产物",
      },
      askQuestions: {
        asking: "正在向您提问",
        asked: "已对用户提问",
        questionLabel: "问题 {{n}}",
        userReply: "用户回复",
        noReply: "无回复",
        usedRecommended: "采用推荐项",
      },
    },
  },
});

/** What is said where a plug-in is switched. */
export const switchTexts = defineLocaleBundle({
  ns: "agent",
  en: {
    plugin: {
      error: {
        bundleInstallFailed:
          "Plugin enabled, but skill installation failed. Retry “Install” in the plugin details.",
      },
    },
  },
  cn: {
    plugin: {
      error: { bundleInstallFailed: "插件已启用，但技能安装失败。请在插件详情里重试「安装」。" },
    },
  },
});
