/** What a document tells the host unasked. */
export type GuardReport =
  { guard: "window-open" | "navigate"; url: string } | { guard: "focus"; isFocused: boolean };

/** Tells the guard what a document has asked `window.open` for. */
export const OPEN_EVENT = "shell:open";

/**
 * Hands to the guard what a document's own scripts want to open. Sent into every document as text, so it can use nothing
 * from outside its own body.
 */
export function handOverWindows(openEvent: string): void {
  // Frames without an origin are sandboxed, and the browser itself keeps them from opening windows.
  if (window.origin === "null") return;
  window.open = (url) => {
    dispatchEvent(new CustomEvent(openEvent, { detail: String(url ?? "") }));
    return null;
  };
}

/**
 * Stops a document from opening windows and, in the top page, from leaving its origin; the host hears of the address.
 * Sent into every document as text, so it can use nothing from outside its own body.
 */
export function guardDocument(
  report: (report: GuardReport) => void,
  openEvent: string,
  homeOrigin: string,
  inDevelopment: boolean,
): void {
  /** What would make the browser open something of its own. */
  const browserKeys = /^(Ctrl [DHJNOPSTU]|F1|F7|Shift Escape)$/i;
  const developerKeys = /^(F12|Ctrl Shift [CIJ])$/i;
  /** The link whose click would open a window, while it leads to this page instead. */
  let windowLink: { element: Element; url: string } | undefined;

  const absolute = (url: string) => new URL(url || "about:blank", document.baseURI).href;
  const refuseWindow = (url: string) => report({ guard: "window-open", url: absolute(url) });
  const opensWindow = (target: string | null) => !!target && !/^_(self|top|parent)$/i.test(target);

  /** Acts on an event after all listeners of the page, if none of them has handled it. */
  function onUnhandled<Type extends "click" | "contextmenu" | "submit" | "keydown">(
    type: Type,
    act: (event: WindowEventMap[Type]) => void,
  ): void {
    const last = (event: WindowEventMap[Type]) => {
      if (!event.defaultPrevented) act(event);
    };
    const moveToEnd = () => {
      removeEventListener(type, last);
      addEventListener(type, last);
    };
    addEventListener(type, moveToEnd, true);
  }

  function clickedLink(event: MouseEvent): { element: Element; url: string } | undefined {
    const element = event
      .composedPath()
      .find((node) => /^(a|area)$/.test((node as Element).localName)) as Element;
    const url = element?.getAttribute("href") ?? element?.getAttribute("xlink:href") ?? null;
    return url === null || element.hasAttribute("download") ? undefined : { element, url };
  }

  function onClick(event: MouseEvent): void {
    const link = clickedLink(event);
    const target = link?.element.getAttribute("target") ?? null;
    if (link && (event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey)) {
      event.preventDefault();
      refuseWindow(link.url);
    } else if (link && target && opensWindow(target)) {
      // The page may yet handle the click itself, and its listeners must find it untouched. So the link leads to this
      // page while they run, and the navigation that follows is refused below.
      windowLink = link;
      link.element.setAttribute("target", "_self");
      setTimeout(() => {
        windowLink = undefined;
        link.element.setAttribute("target", target);
      });
    }
  }

  // In sandboxed frames this is the browser's own affair, as above.
  if (window.origin !== "null") {
    addEventListener("click", onClick, true);
    addEventListener("auxclick", onClick, true);
    onUnhandled("submit", (event) => {
      const form = event.target as HTMLFormElement;
      const button = event.submitter;
      if (!opensWindow(button?.getAttribute("formtarget") ?? form.getAttribute("target"))) return;
      event.preventDefault();
      refuseWindow(button?.getAttribute("formaction") ?? form.action);
    });
    addEventListener(openEvent, (event) => {
      // Embedded pages may ask only when the user has just acted, as in any browser.
      if (window === top || navigator.userActivation.isActive) refuseWindow((event as CustomEvent).detail);
    });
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
  // The browser drops links to files before it comes to a navigation.
  onUnhandled("click", (event) => {
    const url = absolute(clickedLink(event)?.url ?? "");
    if (url.startsWith("file:")) report({ guard: "navigate", url });
  });

  onUnhandled("keydown", (event) => {
    const isCommand = event.ctrlKey || event.metaKey;
    const isForDevelopers = developerKeys.test(
      (isCommand && event.shiftKey ? "Ctrl Shift " : "") + event.key,
    );
    const held = isCommand ? "Ctrl " : event.shiftKey ? "Shift " : "";
    if (isForDevelopers ? !inDevelopment : browserKeys.test(held + event.key)) event.preventDefault();
  });

  // Of the browser's menu an application needs what it offers for texts, links and pictures.
  onUnhandled("contextmenu", (event) => {
    const target = event.composedPath()[0];
    const hasMenu =
      target instanceof Element &&
      target.closest("a[href], img, video, audio, input, textarea, [contenteditable]");
    if (!hasMenu && !getSelection()?.toString()) event.preventDefault();
  });

  // The window has the focus while any of its documents has it.
  addEventListener("focus", () => report({ guard: "focus", isFocused: true }));
  addEventListener("blur", () => report({ guard: "focus", isFocused: false }));
  if (document.hasFocus()) report({ guard: "focus", isFocused: true });
}
