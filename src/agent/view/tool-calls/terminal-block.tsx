import { useTranslation } from "react-i18next";
import { drawableOutput } from "#rich-text/code/code-view.tsx";

/** A command and what it has printed. */
export function TerminalBlock({
  command,
  output,
  pending,
}: {
  command?: string;
  output?: string;
  pending: boolean;
}) {
  const { t } = useTranslation("harness-presentation");
  return (
    <div className="rounded-lg border bg-code px-3 py-2 font-mono text-xs leading-5">
      <div className="whitespace-pre-wrap [overflow-wrap:anywhere]">
        {command ? (
          <>
            <span className="select-none text-muted-foreground">$ </span>
            {drawableOutput(command)}
          </>
        ) : (
          t("toolCall.terminal")
        )}
      </div>
      {output ? (
        <pre className="max-h-72 overflow-y-auto whitespace-pre-wrap text-muted-foreground [overflow-wrap:anywhere]">
          {drawableOutput(withoutControlSequences(output))}
        </pre>
      ) : (
        pending && <div className="shimmer w-fit">{t("toolCall.running")}</div>
      )}
    </div>
  );
}

/** What programs send to colour and redraw their output in a terminal. */
const CONTROL_SEQUENCES =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is looked for
  /\u001b(?:\[[0-?]*[ -/]*[@-~]|\][^\u0007\u001b]*(?:\u0007|\u001b\\)|[@-Z\\-_])/g;

function withoutControlSequences(output: string): string {
  return output.replace(CONTROL_SEQUENCES, "");
}
