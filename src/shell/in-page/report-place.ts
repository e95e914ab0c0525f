/** Where an embedded page is, each time that changes; `how` is the browser's word for how it got there. */
export interface PlaceReport {
  guard: "place";
  url: string;
  title: string;
  how: "push" | "replace" | "reload" | "traverse";
}

/** Sent into embedded documents as text, so it can use nothing from outside its own body. */
export function reportPlace(report: (report: PlaceReport) => void): void {
  // Frames inside an embedded page are its own affair, and errors are no places.
  if (window === top || window.parent !== top || location.protocol === "chrome-error:") return;
  const tell = (how: PlaceReport["how"]) =>
    report({ guard: "place", url: location.href, title: document.title, how });

  tell(navigation.activation?.navigationType ?? "push");
  navigation.addEventListener("currententrychange", (event) => tell(event.navigationType ?? "replace"));
  addEventListener("DOMContentLoaded", () => {
    let { title } = document;
    if (title) tell("replace");
    const changes = new MutationObserver(() => {
      if (document.title === title) return;
      title = document.title;
      tell("replace");
    });
    if (document.head)
      changes.observe(document.head, { childList: true, subtree: true, characterData: true });
  });
}
