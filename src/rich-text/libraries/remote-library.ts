import { useCallback, useEffect, useState } from "react";
import { ScriptLoader } from "./script-loader.ts";

/** By package. The build puts their files beside the pages, each version in a folder of its own. */
declare const __LIBRARY_VERSIONS__: Record<string, string>;

export const REMOTE_LIBRARIES: Record<string, { hasStyleSheet: boolean }> = {
  katex: { hasStyleSheet: true },
  mermaid: { hasStyleSheet: false },
};

const DEFAULT_BASE_URL = "./v";

/** The address of one of a package's files. */
export function libraryFile(packageName: string, file: string, baseUrl = DEFAULT_BASE_URL): string {
  return `${baseUrl.replace(/\/+$/, "")}/${packageName}/${__LIBRARY_VERSIONS__[packageName]}/${file}`;
}

interface LibraryState {
  isLoaded: boolean;
  isLoading: boolean;
  error?: Error;
}

/** A library that most pages never need, and that is therefore loaded with the first component that does. */
export function useRemoteLibrary(name: string, { baseUrl }: { baseUrl?: string } = {}) {
  const [state, setState] = useState<LibraryState>({ isLoaded: false, isLoading: false });

  const reload = useCallback(() => {
    const library = Object.hasOwn(REMOTE_LIBRARIES, name) ? REMOTE_LIBRARIES[name] : undefined;
    if (!library) {
      setState({ isLoaded: false, isLoading: false, error: new Error(`Unknown resource: ${name}`) });
      return;
    }
    const stem = libraryFile(name, `${name}.min`, baseUrl);
    setState({ isLoaded: false, isLoading: true });
    if (library.hasStyleSheet) addStyleSheet(`${stem}.css`);
    ScriptLoader.loadList({
      items: [{ src: `${stem}.js` }],
      success: () => setState({ isLoaded: true, isLoading: false }),
      failure: (error) => setState({ isLoaded: false, isLoading: false, error }),
    });
  }, [name, baseUrl]);

  useEffect(reload, [reload]);
  return { ...state, reload };
}

function addStyleSheet(href: string): void {
  for (const link of document.head.querySelectorAll("link")) if (link.getAttribute("href") === href) return;
  const link = document.createElement("link");
  Object.assign(link, { rel: "stylesheet", href });
  document.head.append(link);
}
