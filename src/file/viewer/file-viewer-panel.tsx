/*
 * Draws the store's tabs as a strip and, below it, their contents stacked in one box with the
 * active one showing. A tab's content is mounted when the tab is first active, except for plug-in
 * pages, which are mounted at once; after that it stays, either running under cover or resting.
 * The component itself keeps just what the store doesn't: fullscreen, the open file picker and
 * which tabs have been shown. One list of sources feeds the menu, the list of an empty panel and
 * the shortcuts.
 */
import { FileSearch, Globe, Maximize2, Minimize2, PanelRightClose } from "lucide-react";
import { Activity, type ReactNode, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { useAppConfig } from "#service-client/app-config.tsx";
import { classNames } from "#ui/class-names.ts";
import { IconButton } from "#ui/icon-button.tsx";
import { TabStrip } from "#ui/tab-strip.tsx";
import { FilePickerDialog } from "../browser/file-picker-dialog.tsx";
import { fileCategoryOf } from "../file-kinds.ts";
import { FileSystemScope } from "../file-system.ts";
import { useFileViewerStore } from "./file-viewer-store.ts";
import { useFullscreen } from "./fullscreen.ts";
import { NewTabList, NewTabMenu, type NewTabSource, useNewTabShortcuts } from "./new-tab.tsx";
import { TabContent, type TabServices } from "./tab-content.tsx";
import { fileViewerTabTitle, viewerTabIcon } from "./tab-look.ts";
import type { FileViewerTarget } from "./viewer-target.ts";

export interface FileViewerPanelProps extends TabServices {
  /** What can be opened besides files and web pages. */
  newTabSources?: NewTabSource[];
}

/** Files, pages and changes beside the conversation, each in a tab. */
export function FileViewerPanel({ newTabSources = [], ...services }: FileViewerPanelProps) {
  const { t } = useTranslation("agent");
  const { sidebarTriggerOffsetClassName } = useAppConfig();
  const { tabs, activeTabId, visible, setActiveTab, closeTab, close, openFile } = useFileViewerStore();
  const pluginAppEpochs = useFileViewerStore((state) => state.pluginAppEpochs);
  const panel = useRef<HTMLElement>(null);
  // Hiding the panel also ends fullscreen, which gives the rest of the app its keys and focus
  // back.
  const { isFullscreen, toggle: toggleFullscreen } = useFullscreen(panel, visible);
  const [isPicking, setPicking] = useState(false);
  // The active id may name a tab that isn't there: saving leaves out blank and very large tabs but
  // keeps the id. The first tab then stands in, and without tabs this is undefined.
  const active = tabs.find(({ id }) => id === activeTabId) ?? tabs[0];
  const sources = [
    ...useBuiltInSources(services.fileSystemProvider !== null, () => setPicking(true)),
    ...newTabSources,
  ];
  useNewTabShortcuts(sources, visible);
  // Goes by life before id, so a tab that was renamed or went to another address still counts as
  // shown and keeps its content.
  const wasShown = useWasShown(active?.life ?? active?.id);
  return (
    <aside
      ref={panel}
      aria-label={t("file.listLabel")}
      className={classNames(
        "flex min-h-0 flex-col overflow-hidden rounded-xl bg-background shadow-sm ring ring-border",
        isFullscreen
          ? "fixed inset-2 z-40"
          : // In a narrow window the sheet around it is its frame.
            "my-2 mr-2 h-[calc(100%-1rem)] max-md:m-0 max-md:h-full max-md:rounded-none max-md:shadow-none max-md:ring-0",
      )}
    >
      <div className="flex h-12 shrink-0 items-center gap-1 border-b px-2.5">
        <TabStrip
          className={classNames("flex-1", isFullscreen && sidebarTriggerOffsetClassName)}
          aria-label={t("file.listLabel")}
          tabs={tabs.map(({ id, target }) => ({
            id,
            title: fileViewerTabTitle(target, t),
            icon: viewerTabIcon(target),
          }))}
          activeId={active?.id ?? null}
          onSelect={setActiveTab}
          onClose={closeTab}
          closeLabel={t("file.closeTab")}
          end={<NewTabMenu sources={sources} />}
        />
        <IconButton
          icon={isFullscreen ? Minimize2 : Maximize2}
          size="xs"
          label={t(isFullscreen ? "file.exitFullscreen" : "file.fullscreen")}
          pressed={isFullscreen}
          tooltipSide="bottom"
          onClick={toggleFullscreen}
        />
        <IconButton
          icon={PanelRightClose}
          size="xs"
          label={t("file.collapsePane")}
          tooltipSide="bottom"
          onClick={close}
        />
      </div>
      <FileSystemScope value={services.fileSystemProvider}>
        {tabs.length === 0 && <NewTabList sources={sources} />}
        <div className="relative min-h-0 flex-1 empty:hidden">
          {tabs.map((tab) => {
            // A tab carried over from the first version's storage has no life, so its id takes
            // that part.
            const { id, target, life = id } = tab;
            // These are two component types, so a tab whose target moves from one to the other,
            // such as a web page replaced by its text, is mounted anew although its key stays.
            const Place = runsOn(target) ? Covered : Resting;
            // The key joins life and epoch. When openPluginApp raises the epoch, "x:0" becomes
            // "x:1" and React throws the old page away for a new one.
            return (
              (wasShown(life) || target.kind === "pluginUri") && (
                <Place key={`${life}:${pluginAppEpochs[id] ?? 0}`} isActive={tab === active}>
                  <TabContent tab={tab} {...services} />
                </Place>
              )
            );
          })}
        </div>
        {services.fileSystemProvider && (
          <FilePickerDialog open={isPicking} onOpenChange={setPicking} onPick={openFile} />
        )}
      </FileSystemScope>
    </aside>
  );
}

/** Pages of others would lose what the user has done in them, and a PDF takes long to open again. */
function runsOn(target: FileViewerTarget): boolean {
  if (target.kind === "file") return fileCategoryOf(target.path) === "pdf";
  return target.kind === "pluginUri" || target.kind === "web";
}

interface PlaceProps {
  isActive: boolean;
  children: ReactNode;
}

/**
 * Every tab fills the same box, so they lie on top of each other and visibility alone decides
 * which is seen.
 */
const PLACE_CLASS = "absolute inset-0 flex flex-col";

/**
 * Hides without taking the page out of the layout, so it keeps its size and goes on running. Being
 * inert keeps the focus and clicks out of it meanwhile.
 */
function Covered({ isActive, children }: PlaceProps) {
  return (
    <div inert={!isActive} className={classNames(PLACE_CLASS, !isActive && "invisible")}>
      {children}
    </div>
  );
}

/** Follows nothing while another tab is shown, and is found again as it was left: scrolled, unfolded, as source. */
function Resting({ isActive, children }: PlaceProps) {
  // The same element again costs nothing, however much it holds.
  const drawn = useRef(children);
  // An inactive tab hands React the element it drew last, so changes in the panel don't reach its
  // content. On return the current children are taken before anything is drawn. The hidden
  // Activity keeps state and DOM but stops the effects.
  if (isActive) drawn.current = children;
  return (
    <Activity mode={isActive ? "visible" : "hidden"}>
      <div className={PLACE_CLASS}>{drawn.current}</div>
    </Activity>
  );
}

/** What nobody has looked at since the start needn't be read yet. */
function useWasShown(active: string | undefined): (life: string) => boolean {
  const [shown, setShown] = useState<ReadonlySet<string>>(new Set());
  // Setting state while rendering makes React render again at once, so a newly active tab is
  // mounted without an empty frame in between. The check with has() ends the repetition. The set
  // has to be a new one, since React compares state by identity.
  if (active !== undefined && !shown.has(active)) setShown(new Set([...shown, active]));
  return (life) => shown.has(life);
}

/**
 * Both sources are listed even when they can't be used; a reason then disables them, so the menu
 * keeps its shape.
 */
function useBuiltInSources(hasFiles: boolean, pickFile: () => void): NewTabSource[] {
  const { t } = useTranslation("agent");
  const { renderWebPage } = useAppConfig();
  return [
    {
      id: "file",
      label: t("file.newTabFile"),
      icon: FileSearch,
      shortcut: { key: "f", shift: true },
      disabledReason: hasFiles ? undefined : t("file.newTabNoWorkspace"),
      onSelect: pickFile,
    },
    {
      id: "web",
      label: t("file.newTabBrowser"),
      icon: Globe,
      shortcut: { key: "b", shift: true },
      disabledReason: renderWebPage ? undefined : t("file.newTabBrowserUnavailable"),
      // Reads the store at the click, without subscribing to it. The empty address makes the
      // browser tab put the focus into its field.
      onSelect: () => useFileViewerStore.getState().openWebPage(""),
    },
  ];
}
