/** What a document tells the host unasked. */
export type GuardReport =
  { guard: "window-open" | "navigate"; url: string } | { guard: "focus"; focused: boolean };

/**
 * Stops a document from opening windows and, in the top page, from leaving its origin; the host hears of the address.
 * Sent into every document as text, so it can use nothing from outside its own body.
 */
export function guardDocument(report: (report: GuardReport) => void, homeOrigin: string): void {
  /** With Ctrl these make the browser open something of its own. */
  const browserKeys = /^[DHJNOPSTU]$/i;
  /** The link whose click would open a window, while it leads to this page instead. */
  let windowLink: { element: Element; url: string } | undefined;

  const refuseWindow = (url: string) =>
    report({ guard: "window-open", url: new URL(url || "about:blank", document.baseURI).href });
  const opensWindow = (target: string | null) => !!target && !/^_(self|top|parent)$/i.test(target);

  function onClick(event: MouseEvent): void {
    const link = event
      .composedPath()
      .find((node) => /^(a|area)$/.test((node as Element).localName)) as Element;
    const url = link?.getAttribute("href") ?? link?.getAttribute("xlink:href") ?? null;
    if (url === null || link.hasAttribute("download")) return;
    const target = link.getAttribute("target");
    if (event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey) {
      event.preventDefault();
      refuseWindow(url);
    } else if (opensWindow(target)) {
      // The page may yet handle the click itself, and none of its listeners may notice ours. So the link leads to this
      // page while they run, and the navigation that follows is refused below.
      windowLink = { element: link, url };
      link.setAttribute("target", "_self");
      setTimeout(() => {
        windowLink = undefined;
        link.setAttribute("target", target as string);
      });
    }
  }

  // Frames without an origin are sandboxed, and the browser itself keeps them from opening windows.
  if (window.origin !== "null") {
    addEventListener("click", onClick, true);
    addEventListener("auxclick", onClick, true);
    addEventListener("submit", (event) => {
      const form = event.target as HTMLFormElement;
      const target = event.submitter?.getAttribute("formtarget") ?? form.getAttribute("target");
      if (event.defaultPrevented || !opensWindow(target)) return;
      event.preventDefault();
      refuseWindow(event.submitter?.getAttribute("formaction") ?? form.action);
    });
    window.open = (url) => {
      // Embedded pages may ask only when the user has just acted, as in any browser.
      if (window === top || navigator.userActivation.isActive) refuseWindow(String(url ?? ""));
      return null;
    };
  }

  navigation.addEventListener("navigate", (event) => {
    if (event.downloadRequest !== null || !event.cancelable) return;
    const { href, origin, protocol } = new URL(event.destination.url);
    if (windowLink && event.sourceElement === windowLink.element) {
      event.preventDefault();
      refuseWindow(windowLink.url);
    } else if (window === top ? origin !== homeOrigin : !/^(https?|about|blob|data):$/.test(protocol)) {
      event.preventDefault();
      report({ guard: "navigate", url: href });
    }
  });

  const onBrowserKey = (event: KeyboardEvent) => {
    if (((event.ctrlKey || event.metaKey) && browserKeys.test(event.key)) || event.key === "F1") {
      event.preventDefault();
    }
  };
  const heardLast = () => {
    removeEventListener("keydown", onBrowserKey);
    addEventListener("keydown", onBrowserKey);
  };
  // The page's own shortcuts come first, and must not take the key for handled.
  addEventListener("keydown", heardLast, true);

  // The window has the focus while any of its documents has it.
  addEventListener("focus", () => report({ guard: "focus", focused: true }));
  addEventListener("blur", () => report({ guard: "focus", focused: false }));
  if (document.hasFocus()) report({ guard: "focus", focused: true });
}
