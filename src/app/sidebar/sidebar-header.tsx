/*
 * Shows the name above the version and, where the app config gives one, the edition label.
 * `app-region:drag` lets the header move a desktop window; a control in such an area has to opt
 * out with `no-drag` to receive clicks.
 */
import { useAppConfig } from "#service-client/app-config.tsx";
import { classNames } from "#ui/class-names.ts";
import { SidebarToggle } from "#ui/sidebar-frame.tsx";

/** The program's name and version, at the head of every sidebar. */
export function SidebarHeader() {
  const { appVersion, editionLabel, sidebarBrandOffsetClassName } = useAppConfig();
  return (
    <header className="flex items-start pt-4 pr-2.5 pb-3 pl-[18px] [app-region:drag]">
      <div className={classNames("min-w-0 flex-1", sidebarBrandOffsetClassName)}>
        <div className="truncate font-[650] text-[16px] leading-5 tracking-[-0.022em]">Zodivu</div>
        <div className="flex gap-1.5 text-2xs text-muted-foreground tabular-nums">
          <span>{appVersion}</span>
          {editionLabel && <span>{editionLabel}</span>}
        </div>
      </div>
      <SidebarToggle />
    </header>
  );
}
