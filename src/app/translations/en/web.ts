/** The shell: welcome, composer, settings, sign-in. */
export const web = {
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
  setting: {
    model: "Model Config",
    agents: "Agent",
    mcp: "MCP",
    channel: "Remote Channel",
    backToChat: "Back to chat",
    general: {
      title: "General",
      sectionAppearance: "Appearance",
      sectionApp: "App",
      colorTheme: "Color theme",
      colorThemeDesc: "Choose the system color theme.",
      colorThemeNeutral: "Default",
      colorThemeGreen: "Green",
      colorThemeYellow: "Yellow",
      colorThemeBlue: "Blue",
      colorThemePurple: "Purple",
      theme: "Theme mode",
      themeDesc: "Choose light, dark, or system",
      themeLight: "Light",
      themeDark: "Dark",
      themeSystem: "System",
      language: "Language",
      languageDesc: "Choose the interface language.",
      gpuAcceleration: "GPU hardware acceleration",
      gpuAccelerationDesc:
        "Enable GPU-accelerated rendering; turn it off to work around blank or glitchy screens on some devices",
      gpuAccelerationRestartTitle: "Restart required",
      gpuAccelerationRestartHint: "Changes take effect after restarting the app. Restart now?",
      gpuAccelerationRestartNow: "Restart now",
      gpuAccelerationRestartLater: "Later",
    },
    about: {
      title: "About",
      appName: "Orvek",
      version: "Version {{version}}",
      platform: {
        title: "Platform",
        desc: "Copy this build info when filing a bug report.",
        os: "OS",
        channel: "Channel",
        appVersion: "App version",
      },
    },
  },
  account: {
    title: "Get started with Zodivu",
    localServiceError: "Cannot reach the local service",
    retry: "Retry",
    restoring: "Checking sign-in status…",
    signIn: "Sign in",
    waitingDesc: "Browser didn't open automatically?",
    copyLinkHint: "Copy the sign-in link and open it in your browser to finish signing in.",
    copyLink: "Copy link",
    restartLogin: "Start again",
    linkCopied: "Sign-in link copied",
    linkCopyFailed: "Could not copy the sign-in link",
    accessDenied: "This account has no access",
    signOut: "Sign out",
    retrying: "Retrying…",
    error: {
      denied: "The sign-in request was denied.",
      expired: "The sign-in request expired. Please sign in again.",
      protocol: "Sign-in failed. Retry or contact your administrator.",
      network: "Cannot reach the organization service. Check your network and retry.",
      unsupported: "This client version does not support the deployment. Please upgrade.",
      config: "Invalid deployment address. Check enterprise.backendBaseUrl in settings.json.",
    },
  },
  nav: {
    more: "More",
  },
  pluginApp: {
    unknown: "Unknown app entry",
  },
  viewerPane: {
    show: "Show side panel",
  },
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
  folderSettings: {
    title: "{{agent}} works without this project's settings and instructions",
    hint: "Some of them can start programs on your computer: {{files}}",
    allow: "Use them",
    failed: "The settings could not be allowed",
  },
  notFound: {
    title: "There is nothing here",
    action: "New conversation",
  },
  pageFailure: {
    title: "This page could not be shown",
    action: "Reload",
  },
};
