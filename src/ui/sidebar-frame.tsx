import { PanelLeft } from "lucide-react";
import {
  type ComponentPropsWithRef,
  createContext,
  type ReactNode,
  type RefObject,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { classNames } from "./class-names.ts";
import { IconButton } from "./icon-button.tsx";
import { useKitTexts } from "./kit-texts.tsx";
import { useNarrowWindow } from "./narrow-window.ts";
import { Sheet } from "./sheet.tsx";

export interface SidebarState {
  /** Whether the sidebar shows: beside the page, or over it in a narrow window */
  expanded: boolean;
  narrow: boolean;
  toggle: () => void;
  /** To be called when something was chosen in the sidebar: where it lies over the page, the page shows again. */
  stepBack: () => void;
  /** Stands at the end of every page's head. */
  headerAction?: ReactNode;
  toggleClassName?: string;
}

export const SidebarContext = createContext<SidebarState | null>(null);

export function useSidebar(): SidebarState {
  const state = useContext(SidebarContext);
  if (!state) throw new Error("Sidebar controls need a <SidebarFrame> around them");
  return state;
}

/** A full page: `SidebarPanel` at the left, `SidebarMain` beside it */
export function SidebarFrame({
  headerAction,
  toggleClassName,
  className,
  children,
  ...rest
}: ComponentPropsWithRef<"div"> & {
  headerAction?: ReactNode;
  /** Keeps the toggle on the page clear of the window's own buttons */
  toggleClassName?: string;
}) {
  const narrow = useNarrowWindow();
  const [shownBeside, setShownBeside] = useState(true);
  const [shownOver, setShownOver] = useState(false);
  const stepBack = useCallback(() => setShownOver(false), []);
  // The same as long as nothing changes here: a frame that is drawn anew leaves the sidebar alone.
  const state = useMemo<SidebarState>(
    () => ({
      narrow,
      expanded: narrow ? shownOver : shownBeside,
      toggle: () => (narrow ? setShownOver((shown) => !shown) : setShownBeside((shown) => !shown)),
      stepBack,
      headerAction,
      toggleClassName,
    }),
    [narrow, shownOver, shownBeside, stepBack, headerAction, toggleClassName],
  );
  const frame = useRef<HTMLDivElement>(null);
  useFocusOnToggle(frame, state.expanded);
  return (
    <SidebarContext value={state}>
      <div
        {...rest}
        ref={frame}
        className={classNames("flex h-full min-h-0 w-full overflow-hidden bg-sidebar", className)}
      >
        {children}
      </div>
    </SidebarContext>
  );
}

/** The button that hides the sidebar goes with it, and so does the one that shows it again: each hands on its focus. */
function useFocusOnToggle(frame: RefObject<HTMLElement | null>, expanded: boolean): void {
  const before = useRef(expanded);
  useEffect(() => {
    if (before.current === expanded) return;
    before.current = expanded;
    const focused = document.activeElement;
    if (focused !== document.body && !focused?.closest("[inert]")) return;
    const toggles = frame.current?.querySelectorAll<HTMLElement>("[data-sidebar-toggle]") ?? [];
    [...toggles]
      .find((toggle) => !toggle.closest("[inert]") && toggle.checkVisibility({ visibilityProperty: true }))
      ?.focus();
  }, [frame, expanded]);
}

/** The sidebar itself, 18rem wide. Collapsed it slides out of the window; in a narrow window it opens over the page. */
export function SidebarPanel({
  label,
  hidden = false,
  className,
  children,
}: {
  label: string;
  /** Another panel stands in its place for a while */
  hidden?: boolean;
  className?: string;
  children: ReactNode;
}) {
  const { expanded, narrow, toggle } = useSidebar();
  if (narrow) {
    if (hidden) return null;
    return (
      <Sheet
        side="left"
        title={label}
        hideTitle
        hideClose
        open={expanded}
        onOpenChange={toggle}
        className={classNames("bg-sidebar", className)}
      >
        {children}
      </Sheet>
    );
  }
  return (
    <aside
      aria-label={label}
      inert={!expanded}
      className={classNames(
        "flex h-full min-h-0 w-72 shrink-0 flex-col transition-[margin] duration-200 ease-out",
        !expanded && "-ml-72",
        // It keeps its size: a list without height would draw all its rows anew when it comes back.
        hidden && "invisible absolute",
        className,
      )}
    >
      {children}
    </aside>
  );
}

/** The main area beside the sidebar */
export function SidebarMain({ className, ...rest }: ComponentPropsWithRef<"main">) {
  const { expanded, narrow } = useSidebar();
  return (
    <main
      {...rest}
      className={classNames(
        "relative m-2 flex min-h-0 min-w-0 flex-1 flex-col overflow-hidden rounded-xl bg-background shadow-sm ring ring-border transition-[margin] duration-200 ease-out",
        expanded && !narrow && "ml-0",
        className,
      )}
    />
  );
}

/** Shows or hides the sidebar. `outside` is the one on the page, which steps back while the sidebar has its own. */
export function SidebarToggle({ outside = false, className }: { outside?: boolean; className?: string }) {
  const { expanded, narrow, toggle, toggleClassName } = useSidebar();
  const texts = useKitTexts();
  if (outside && expanded && !narrow) return null;
  return (
    <IconButton
      icon={PanelLeft}
      label={texts.toggleSidebar}
      tooltipSide="bottom"
      data-sidebar-toggle
      onClick={toggle}
      className={classNames("[app-region:no-drag]", className, outside && toggleClassName)}
    />
  );
}
