/** The shell: welcome, composer, settings. */
export const web = {
  en: {
    welcome: {
      title: "Welcome to the Zodivu Research Assistant",
      description:
        "Just describe your research question.\nThe agent reads, writes and runs what it takes to answer it.",
    },
    composer: { placeholder: "Enter your research question..." },
    modelRequired: {
      title: "No model configured",
      description: "Please add and configure a model service in Model Settings before sending a question.",
      cancel: "Cancel",
      action: "Go to Settings",
    },
    errors: {
      noAgent: "No agent is currently available. Please check the backend configuration or try again later.",
      noWorkspace: "Please select a project first",
      createFailed: "Failed to create the conversation. Please try again later.",
    },
    sessionInfo: { collapse: "Collapse information panel", expand: "Expand information panel" },
    setup: {
      noModel: "No model service is set up yet",
      noModelHint:
        "Add one under “models” in {{file}}: its address, key and protocol, and which of its models is the default.",
      noAgent: "No agent is available",
      noAgentHint:
        "None of the agents that come with the program could be found. Add one under “agents” in {{file}}.",
      serviceDown: "Cannot reach the local service",
      serviceDownHint:
        "It starts by itself again after a failure. The log in ~/.orvek/logs tells why it ended.",
    },
    notFound: { title: "There is nothing here", action: "New conversation" },
  },
  cn: {
    welcome: {
      title: "欢迎使用 Zodivu",
      description: "描述你的研究问题即可。智能体会查找资料、编写并运行代码，再把结果交给你。",
    },
    composer: { placeholder: "请输入你的研究问题..." },
    modelRequired: {
      title: "尚未配置模型",
      description: "请先在模型配置中添加并配置模型服务，再发送问题。",
      cancel: "取消",
      action: "前往设置",
    },
    errors: {
      noAgent: "当前没有可用的智能体，请检查后端配置或稍后重试。",
      noWorkspace: "请先选择项目",
      createFailed: "创建对话失败，请稍后重试。",
    },
    sessionInfo: { collapse: "收起信息面板", expand: "展开信息面板" },
    setup: {
      noModel: "尚未配置模型服务",
      noModelHint: "请在 {{file}} 的 “models” 中添加：服务地址、密钥、协议，以及默认模型。",
      noAgent: "没有可用的智能体",
      noAgentHint: "未找到随程序提供的智能体。请在 {{file}} 的 “agents” 中添加。",
      serviceDown: "无法连接本地服务",
      serviceDownHint: "服务出错后会自动重启。原因可在 ~/.orvek/logs 的日志中查看。",
    },
    notFound: { title: "这里什么也没有", action: "新对话" },
  },
};
