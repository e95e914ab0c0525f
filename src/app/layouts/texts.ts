/*
 * Supplies the English and Chinese wording of the "web" namespace as one bundle. Components reach
 * it by dotted key through useTranslation("web"), so a key renamed here has to be renamed where it
 * is asked for. Some keys are put together at run time: SetupNotice takes a topic such as noModel
 * and asks for setup.noModel as its heading and setup.noModelHint as the text below, so a search
 * for the full key doesn't find that use. Each topic it can show therefore needs both entries. A
 * conversation that can't be started from a card is reported with errors.createFailed.
 */
import { defineLocaleBundle } from "#ui/locale-bundle.ts";

/**
 * Both languages carry the same tree of keys, so a new text goes into en and cn at the same path.
 * Names in double braces are filled in by i18next and must stay as they are in a translation: for
 * an agent named "A", the Chinese hint for noAnthropicModel begins with "A 需要". SetupNotice passes
 * the agent's name with every topic, and the hints without that placeholder simply don't use it.
 * The log folder is written out in both versions of serviceDownHint, so a change to it has to be
 * made twice. The \n in the English welcome description is a real line break, which HTML shows as
 * a space unless the style preserves it.
 */
export const texts = defineLocaleBundle({
  ns: "web",
  en: {
    welcome: {
      title: "Welcome to the Zodivu Research Assistant",
      description:
        "Just describe your research question.\nThe agent reads, writes and runs what it takes to answer it.",
    },
    composer: {
      placeholder: "Enter your research question...",
    },
    modelRequired: {
      title: "No model configured",
      description: "Please add and configure a model service in Model Settings before sending a question.",
      cancel: "Cancel",
      action: "Go to Settings",
    },
    quickActions: {
      research: {
        title: "Research Report",
        prompt:
          "Write a research report for me. First ask what you need to know about the topic, its scope and its readers, then lay out a plan for my approval. Cite the source of every claim.",
      },
      literature: {
        title: "Literature Review",
        prompt:
          "Review the literature on a question of mine. First clarify the question and the period with me, then lay out your search plan for my approval. Compare what the papers find, and cite each of them.",
      },
      finance: {
        title: "Financial Analysis",
        prompt:
          "Analyse the finances of a company for me: revenue, profit, cash flow, debt and valuation over the last years, and what they say about the risks ahead.",
      },
      medical: {
        title: "Medical Research",
        prompt:
          "Summarise the medical evidence on a question of mine. First clarify the condition, the treatment and the patients with me, then lay out a plan for my approval. Rate how strong the evidence is, and cite your sources.",
      },
    },
    errors: {
      noAgent: "No agent is currently available. Please check the backend configuration or try again later.",
      noWorkspace: "Please select a project first",
      createFailed: "Failed to create the conversation. Please try again later.",
    },
    sessionInfo: {
      collapse: "Collapse information panel",
      expand: "Expand information panel",
    },
    viewerPane: {
      show: "Show side panel",
    },
    setup: {
      noModel: "No model service is set up yet",
      noModelHint: "Paste a provider's address and key, and choose a model. Then the agents can answer.",
      noAnthropicModel: "No model for this agent yet",
      noAnthropicModelHint:
        "{{agent}} needs a provider that speaks the Anthropic protocol, unless you have signed in to it yourself.",
      damagedSettings: "The settings file can't be read",
      damagedSettingsHint:
        "Please correct {{file}}. Until then its last readable state counts. The next change in the program keeps a copy of it beside a new file.",
      noAgent: "No agent is available",
      noAgentHint: "None of the agents that come with the program could be found. Add one of your own.",
      serviceDown: "Cannot reach the local service",
      serviceDownHint:
        "It starts by itself again after a failure. The log in ~/.orvek/logs tells why it ended.",
    },
  },
  cn: {
    welcome: {
      title: "欢迎使用 Zodivu",
      description: "描述你的研究问题即可。智能体会查找资料、编写并运行代码，再把结果交给你。",
    },
    composer: {
      placeholder: "请输入你的研究问题...",
    },
    modelRequired: {
      title: "尚未配置模型",
      description: "请先在模型配置中添加并配置模型服务，再发送问题。",
      cancel: "取消",
      action: "前往设置",
    },
    quickActions: {
      research: {
        title: "研究报告",
        prompt:
          "请帮我撰写一份研究报告。先就主题、范围和读者向我提问，再列出计划供我确认。每个论点都要注明来源。",
      },
      literature: {
        title: "文献综述",
        prompt:
          "请围绕我的问题做一份文献综述。先与我明确问题和时间范围，再列出检索计划供我确认。对比各篇文献的结论，并逐一注明引用。",
      },
      finance: {
        title: "财务分析",
        prompt:
          "请帮我分析一家公司的财务状况：近几年的营收、利润、现金流、负债与估值，以及它们反映出的风险。",
      },
      medical: {
        title: "医学研究",
        prompt:
          "请就我的问题总结医学证据。先与我明确疾病、治疗方式和人群，再列出计划供我确认。评估证据强度，并注明来源。",
      },
    },
    errors: {
      noAgent: "当前没有可用的智能体，请检查后端配置或稍后重试。",
      noWorkspace: "请先选择项目",
      createFailed: "创建对话失败，请稍后重试。",
    },
    sessionInfo: {
      collapse: "收起信息面板",
      expand: "展开信息面板",
    },
    viewerPane: {
      show: "显示右栏",
    },
    setup: {
      noModel: "尚未配置模型服务",
      noModelHint: "粘贴服务商的地址和密钥并选择模型，智能体就能回答了。",
      noAnthropicModel: "还没有适合该智能体的模型",
      noAnthropicModelHint: "{{agent}} 需要支持 Anthropic 协议的服务商，除非你已自行登录。",
      damagedSettings: "无法读取设置文件",
      damagedSettingsHint:
        "请更正 {{file}}。在此之前沿用上一次可读取的内容。程序下次更改设置时，会在新文件旁保留它的副本。",
      noAgent: "没有可用的智能体",
      noAgentHint: "未找到随程序提供的智能体，请自行添加。",
      serviceDown: "无法连接本地服务",
      serviceDownHint: "服务出错后会自动重启。原因可在 ~/.orvek/logs 的日志中查看。",
    },
  },
});
