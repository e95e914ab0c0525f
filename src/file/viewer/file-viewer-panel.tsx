import { FileSearch, Globe, Maximize2, Minimize2, PanelRightClose } from "lucide-react";
import { useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { useAppConfig } from "#service-client/app-config.tsx";
import { classNames } from "#ui/class-names.ts";
import { IconButton } from "#ui/icon-button.tsx";
import { TabStrip } from "#ui/tab-strip.tsx";
import { FilePickerDialog } from "../browser/file-picker-dialog.tsx";
import { FileSystemScope } from "../file-system.ts";
import { useFileViewerStore } from "./file-viewer-store.ts";
import { useFullscreen } from "./fullscreen.ts";
import { NewTabList, NewTabMenu, type NewTabSource, useNewTabShortcuts } from "./new-tab.tsx";
import { TabContent, type TabServices } from "./tab-content.tsx";
import { fileViewerTabTitle, viewerTabIcon } from "./tab-look.ts";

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
  const { isFullscreen, toggle: toggleFullscreen } = useFullscreen(panel, visible);
  const [isPicking, setPicking] = useState(false);
  const active = tabs.find(({ id }) => id === activeTabId) ?? tabs[0];
  const sources = [
    ...useBuiltInSources(services.fileSystemProvider !== null, () => setPicking(true)),
    ...newTabSources,
  ];
  useNewTabShortcuts(sources, visible);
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
            const isActive = tab === active;
            const isPluginApp = tab.target.kind === "pluginUri";
            // A plug-in's page would lose what the user has done in it.
            if (!isActive && !isPluginApp) return null;
            return (
              <div
                key={isPluginApp ? `${tab.id}:${pluginAppEpochs[tab.id] ?? 0}` : tab.id}
                inert={!isActive}
                className={classNames("absolute inset-0 flex flex-col", !isActive && "invisible")}
              >
                <TabContent tab={tab} {...services} />
              </div>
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
      onSelect: () => useFileViewerStore.getState().openWebPage(""),
    },
  ];
}
