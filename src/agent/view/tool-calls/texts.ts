import { defineLocaleBundle } from "#ui/locale-bundle.ts";

export const texts = defineLocaleBundle({
  ns: "harness-presentation",
  en: {
    toolCall: {
      search: {
        verb: "Search",
        count: "{{n}} results",
      },
      fetch: {
        verb: "Fetch",
      },
      execute: {
        verb: "Run command",
      },
      read: {
        verb: "Read",
      },
      edit: {
        verb: "Edit",
        createVerb: "Create",
      },
      delete: {
        streaming: "Deleting",
        finished: "Deleted",
      },
      move: {
        streaming: "Moving",
        finished: "Moved",
      },
      think: {
        streaming: "Thinking",
        finished: "Thought",
      },
      switch_mode: {
        streaming: "Switching mode",
        finished: "Mode switched",
      },
      other: {
        streaming: "Tool call",
        finished: "Tool call result",
      },
      find: "Find",
      updateTodos: "Updating todos",
      todoRunning: "Running · {{task}}",
      askQuestions: {
        asking: "Asking user",
        asked: "Asked user",
      },
      input: "Input",
      output: "Output",
      terminal: "Terminal",
      running: "Running…",
      fetchFailed: "Fetch failed: {{url}}",
    },
  },
  cn: {
    toolCall: {
      search: {
        verb: "搜索",
        count: "{{n}} 条结果",
      },
      fetch: {
        verb: "查询",
      },
      execute: {
        verb: "执行命令",
      },
      read: {
        verb: "阅读",
      },
      edit: {
        verb: "编辑",
        createVerb: "新建",
      },
      delete: {
        streaming: "删除文件中",
        finished: "删除文件",
      },
      move: {
        streaming: "移动中",
        finished: "移动",
      },
      think: {
        streaming: "思考中",
        finished: "思考",
      },
      switch_mode: {
        streaming: "切换模式",
        finished: "已切换模式",
      },
      other: {
        streaming: "工具调用",
        finished: "工具调用结果",
      },
      find: "查找",
      updateTodos: "更新任务清单",
      todoRunning: "执行任务 · {{task}}",
      askQuestions: {
        asking: "正在向您提问",
        asked: "已对用户提问",
      },
      input: "输入",
      output: "输出",
      terminal: "终端",
      running: "运行中…",
      fetchFailed: "查询网页失败：{{url}}",
    },
  },
});
