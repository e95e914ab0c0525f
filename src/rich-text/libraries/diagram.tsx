/*
 * Draws mermaid source as an SVG, with the library loaded at run time and found as a global.
 * `DiagramView` waits for the library, then an effect has `drawDiagram` render again whenever the
 * id, source or theme changes. The box is empty until the first drawing arrives, and an earlier
 * drawing stays until the next one replaces it. After a failure the source is shown as text, until
 * a later drawing succeeds.
 */
import { useEffect, useId, useState } from "react";
import { classNames } from "#ui/class-names.ts";
import { CodeFrame } from "../code/code-card.tsx";
import { useCodeColorScheme } from "../code/highlight-settings.tsx";
import { useRemoteLibrary } from "./remote-library.ts";

interface DiagramCardProps {
  id?: string;
  text: string;
  remoteDistBaseUrl?: string;
}

export function DiagramCard({ id, text, remoteDistBaseUrl }: DiagramCardProps) {
  return (
    <CodeFrame language="mermaid" code={text}>
      <DiagramView id={id} remoteDistBaseUrl={remoteDistBaseUrl} className="h-60 px-3">
        {text}
      </DiagramView>
    </CodeFrame>
  );
}

interface DiagramRenderer {
  initialize(options: object): void;
  render(id: string, source: string): Promise<{ svg: string }>;
}

type Theme = "dark" | "default";
/**
 * Kept for the whole module because mermaid's settings are global, not per diagram; undefined
 * makes the first drawing configure it.
 */
let configuredTheme: Theme | undefined;

interface DiagramViewProps {
  children: string;
  id?: string;
  className?: string;
  onClick?: () => void;
  onError?: (error: unknown) => void;
  testId?: string;
  remoteDistBaseUrl?: string;
}

/** Draws a diagram's source, and shows the source itself where that isn't possible. */
export function DiagramView({
  children: source,
  id: givenId,
  className,
  onClick,
  onError,
  testId,
  remoteDistBaseUrl,
}: DiagramViewProps) {
  const { isLoaded } = useRemoteLibrary("mermaid", { baseUrl: remoteDistBaseUrl });
  const theme: Theme = useCodeColorScheme() === "dark" ? "dark" : "default";
  // React's ids can hold characters that a CSS selector doesn't take unescaped: `:r1:` becomes
  // `r1-diagram`.
  const ownId = `${useId().replace(/[^\w-]/g, "")}-diagram`;
  const id = givenId ?? ownId;
  const [drawing, setDrawing] = useState<{ svg?: string; hasFailed?: true }>({});

  // biome-ignore lint/correctness/useExhaustiveDependencies: another handler is no reason to draw again
  useEffect(() => {
    if (!isLoaded) return;
    // A rendering can't be called off, so each run has its own flag; a late answer for an older
    // source is dropped.
    let isWanted = true;
    // The suffix keeps the SVG's id apart from that of the box around it.
    void drawDiagram(`${id}-drawing`, source, theme)
      .then((svg) => isWanted && setDrawing({ svg }))
      .catch((error) => {
        if (!isWanted) return;
        console.error("A diagram can't be drawn.", error);
        setDrawing({ hasFailed: true });
        onError?.(error);
      });
    return () => {
      isWanted = false;
    };
  }, [isLoaded, id, source, theme]);

  if (drawing.hasFailed) {
    return <pre className="whitespace-pre-wrap px-3 font-mono text-xs leading-5 wrap-anywhere">{source}</pre>;
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: whoever hands in a click has named it above
    // biome-ignore lint/a11y/useKeyWithClickEvents: likewise
    <div
      id={id}
      data-testid={testId}
      onClick={onClick}
      className={classNames("flex items-center justify-center [&>svg]:max-h-full", className)}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the renderer's strict level cleans what it draws
      dangerouslySetInnerHTML={{ __html: drawing.svg ?? "" }}
    />
  );
}

/**
 * Call it only once the library is loaded, since it reads the global straight away. Settings must
 * be in place before `render`, which draws with the current theme.
 */
async function drawDiagram(id: string, source: string, theme: Theme): Promise<string> {
  const { mermaid } = globalThis as unknown as { mermaid: DiagramRenderer };
  if (configuredTheme !== theme) {
    mermaid.initialize({ startOnLoad: false, suppressErrorRendering: true, securityLevel: "strict", theme });
    configuredTheme = theme;
  }
  return (await mermaid.render(id, source)).svg;
}
