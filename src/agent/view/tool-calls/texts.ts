/*
 * Holds the wording of the tool call views in English and Chinese under one namespace. Both
 * languages carry the same tree of keys, and components ask for a text by its path, such as
 * "toolCall.loading". Some entries are a single text, others are split by state into streaming and
 * finished, or by action into verbs. The texts for artifacts and questions are taken from the
 * plug-in bundle, each language from its own half, so a change there shows up here too.
 */
import { texts as pluginTexts } from "#plugin-ui/texts.ts";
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
      piTasks: {
        create: "Create task",
        update: "Update task",
        start: "Start task",
        finish: "Finish task",
        reset: "Reset task",
        delete: "Delete task",
        list: "List tasks",
        get: "View task",
        output: "Read task output",
        stop: "Stop task",
        execute: "Run tasks",
      },
      piSubagents: {
        delegate: "Delegating to",
        getResult: "Get agent result",
        steer: "Steer agent",
      },
      piLs: {
        verb: "List",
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
      todosProgress: "Todos · {{done}}/{{total}}",
      todoRunning: "Running · {{task}}",
      input: "Input",
      output: "Output",
      terminal: "Terminal",
      running: "Running…",
      loading: "Loading…",
      fetchFailed: "Fetch failed: {{url}}",
      skill: {
        verb: "Loading skill",
      },
      skillRef: {
        verb: "Skill doc",
      },
      artifacts: pluginTexts.en.plugin.artifacts,
      askQuestions: pluginTexts.en.plugin.askQuestions,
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
      piTasks: {
        create: "创建任务",
        update: "更新任务",
        start: "开始任务",
        finish: "完成任务",
        reset: "重置任务",
        delete: "删除任务",
        list: "查看任务清单",
        get: "查看任务",
        output: "读取任务输出",
        stop: "停止任务",
        execute: "执行任务",
      },
      piSubagents: {
        delegate: "委派子智能体",
        getResult: "获取子智能体结果",
        steer: "引导子智能体",
      },
      piLs: {
        verb: "查看目录",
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
      todosProgress: "待办 · {{done}}/{{total}}",
      todoRunning: "执行任务 · {{task}}",
      input: "输入",
      output: "输出",
      terminal: "终端",
      running: "运行中…",
      loading: "加载中…",
      fetchFailed: "查询网页失败：{{url}}",
      skill: {
        verb: "加载技能",
      },
      skillRef: {
        verb: "查阅技能文档",
      },
      artifacts: pluginTexts.cn.plugin.artifacts,
      askQuestions: pluginTexts.cn.plugin.askQuestions,
    },
  },
});
