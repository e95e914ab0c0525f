/** What agents' tool calls are called. */
export const harnessPresentation = {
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
};
