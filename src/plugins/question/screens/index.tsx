import { CircleHelp } from "lucide-react";
import { lazy } from "react";
import type { PluginUi } from "#plugin-ui/plugin-ui.ts";

/** Comes with the conversation's page; the record is there from the window's first moment. */
const AskedQuestions = lazy(async () => ({
  default: (await import("#agent/view/tool-calls/ask-questions.tsx")).AskQuestionsBody,
}));

export const questionUi: PluginUi = {
  id: "question",
  toolUi: {
    presenters: [
      {
        server: "orvek-question",
        tool: "ask_user_question",
        Icon: CircleHelp,
        Body: AskedQuestions,
        labelKey: "harness-presentation:toolCall.askQuestions.asking",
        doneLabelKey: "harness-presentation:toolCall.askQuestions.asked",
      },
    ],
  },
};
