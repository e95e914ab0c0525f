/** Where an embedded page is, each time that changes; `how` is the browser's word for how it got there. */
export interface PlaceReport {
  guard: "place";
  url: string;
  title: string;
  how: "push" | "replace" | "reload" | "traverse";
}

export interface LoadReport {
  guard: "loaded";
}

/** Sent into embedded documents as text, so it can use nothing from outside its own body. */
export function reportPlace(report: (report: PlaceReport | LoadReport) => void): void {
  // Frames inside an embedded page are its own affair, and errors are no places.
  if (window === top || window.parent !== top || location.protocol === "chrome-error:") return;
  let { title } = document;
  const tell = (how: PlaceReport["how"]) => report({ guard: "place", url: location.href, title, how });
  const onTitle = () => {
    if (document.title === title) return;
    title = document.title;
    tell("replace");
  };

  tell(navigation.activation?.navigationType ?? "push");
  navigation.addEventListener("currententrychange", (event) => tell(event.navigationType ?? "replace"));
  const onContent = () => {
    onTitle();
    if (!document.head) return;
    new MutationObserver(onTitle).observe(document.head, {
      childList: true,
      subtree: true,
      characterData: true,
    });
  };
  if (document.readyState === "loading") addEventListener("DOMContentLoaded", onContent);
  else onContent();
  if (document.readyState === "complete") report({ guard: "loaded" });
  else addEventListener("load", () => report({ guard: "loaded" }));
}
