/** The shell: welcome, composer, settings, sign-in. */
export const web = {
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
      prompt: "请帮我分析一家公司的财务状况：近几年的营收、利润、现金流、负债与估值，以及它们反映出的风险。",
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
  setting: {
    model: "模型配置",
    agents: "智能体",
    mcp: "MCP",
    channel: "远程连接",
    backToChat: "返回对话",
    general: {
      title: "通用",
      sectionAppearance: "外观",
      sectionApp: "应用",
      colorTheme: "主题色",
      colorThemeDesc: "选择系统的主题色。",
      colorThemeNeutral: "默认",
      colorThemeGreen: "绿色",
      colorThemeYellow: "黄色",
      colorThemeBlue: "蓝色",
      colorThemePurple: "紫色",
      theme: "主题模式",
      themeDesc: "选择浅色、深色或跟随系统",
      themeLight: "浅色",
      themeDark: "深色",
      themeSystem: "跟随系统",
      language: "语言",
      languageDesc: "选择界面语言。",
      gpuAcceleration: "GPU 硬件加速",
      gpuAccelerationDesc: "启用 GPU 加速渲染；若部分设备出现白屏或花屏，可将其关闭",
      gpuAccelerationRestartTitle: "需要重启",
      gpuAccelerationRestartHint: "更改将在重启应用后生效，是否立即重启？",
      gpuAccelerationRestartNow: "立即重启",
      gpuAccelerationRestartLater: "稍后",
    },
    about: {
      title: "关于",
      appName: "Orvek",
      version: "版本 {{version}}",
      platform: {
        title: "平台",
        desc: "反馈问题时，请附上以下版本信息。",
        os: "操作系统",
        channel: "渠道",
        appVersion: "应用版本",
      },
    },
  },
  account: {
    title: "开始使用 Zodivu",
    localServiceError: "无法连接本地服务",
    retry: "重试",
    restoring: "正在检查登录状态…",
    signIn: "登录",
    waitingDesc: "浏览器没有自动打开？",
    copyLinkHint: "复制登录链接，在浏览器中打开以完成登录。",
    copyLink: "复制链接",
    restartLogin: "重新登录",
    linkCopied: "登录链接已复制",
    linkCopyFailed: "登录链接复制失败",
    accessDenied: "此账号没有访问权限",
    signOut: "退出登录",
    retrying: "正在重试…",
    error: {
      denied: "登录请求被拒绝。",
      expired: "登录请求已过期，请重新登录。",
      protocol: "登录失败，请重试或联系管理员。",
      network: "无法连接组织服务，请检查网络后重试。",
      unsupported: "当前客户端版本不支持该部署，请升级。",
      config: "部署地址无效，请检查 settings.json 中的 enterprise.backendBaseUrl。",
    },
  },
  nav: {
    more: "更多",
  },
  pluginApp: {
    unknown: "未知的应用入口",
  },
  viewerPane: {
    show: "显示右栏",
  },
  setup: {
    noModel: "尚未配置模型服务",
    noModelHint: "请在 {{file}} 的 “models” 中添加：服务地址、密钥、协议，以及默认模型。",
    noAgent: "没有可用的智能体",
    noAgentHint: "未找到随程序提供的智能体。请在 {{file}} 的 “agents” 中添加。",
    serviceDown: "无法连接本地服务",
    serviceDownHint: "服务出错后会自动重启。原因可在 ~/.orvek/logs 的日志中查看。",
  },
  folderSettings: {
    title: "{{agent}} 未使用此项目的设置和说明",
    hint: "其中部分文件可以在你的电脑上启动程序：{{files}}",
    allow: "使用",
    failed: "无法启用这些设置",
  },
  notFound: {
    title: "这里什么也没有",
    action: "新对话",
  },
  pageFailure: {
    title: "无法显示此页面",
    action: "重新加载",
  },
};
