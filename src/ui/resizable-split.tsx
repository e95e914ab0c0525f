import { type ReactNode, useState } from "react";
import { Group, type Layout, Panel, Separator } from "react-resizable-panels";
import { classNames } from "./class-names.ts";

/** Sizes in per cent of the width */
interface Share {
  default: number;
  min: number;
  max?: number;
}

/** Two areas side by side with a movable border, whose place is remembered under `storageKey` */
export function ResizableSplit({
  storageKey,
  main,
  side,
  mainShare,
  sideShare,
  sideVisible,
  className,
}: {
  storageKey: string;
  main: ReactNode;
  side: ReactNode;
  mainShare: Share;
  sideShare: Share;
  /** While false the main area has the whole width; the side stays alive */
  sideVisible: boolean;
  className?: string;
}) {
  const [layout] = useState(() => readLayout(storageKey));
  return (
    <Group
      defaultLayout={layout}
      onLayoutChanged={(changed, { isUserInteraction }) => {
        if (isUserInteraction) keepLayout(storageKey, changed);
      }}
      // A panel's own class reaches only what is inside of it.
      className={classNames(
        "min-h-0 min-w-0 flex-1",
        // A page within the page would keep the pointer for itself, and the border would stop at its edge.
        "has-data-[separator=active]:[&_iframe]:pointer-events-none",
        !sideVisible && "[&>[data-panel]:first-child]:grow! [&>[data-panel]~[data-panel]]:hidden!",
        className,
      )}
    >
      <Panel id="main" {...sizes(mainShare)}>
        {main}
      </Panel>
      {/* Made anew when it shows: what it hasn't seen laid out it can't tell assistive technology. */}
      <Separator
        key={String(sideVisible)}
        className={classNames("group/handle w-2 outline-none", !sideVisible && "hidden!")}
      >
        <span className="mx-auto block h-full w-0.5 scale-y-95 rounded-full transition-colors duration-100 group-focus-visible/handle:bg-ring group-data-[separator=active]/handle:bg-ring group-data-[separator=hover]/handle:bg-input" />
      </Separator>
      <Panel id="side" {...sizes(sideShare)}>
        {side}
      </Panel>
    </Group>
  );
}

function sizes({ default: defaultSize, min, max = 100 }: Share) {
  return { defaultSize: `${defaultSize}%`, minSize: `${min}%`, maxSize: `${max}%` };
}

function keepLayout(storageKey: string, layout: Layout): void {
  try {
    localStorage.setItem(storageKey, JSON.stringify(layout));
  } catch (error) {
    console.warn(`${storageKey} could not be saved.`, error); // the storage is full; the border stays where it is
  }
}

function readLayout(storageKey: string): Layout | undefined {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(storageKey) ?? "null");
    const { main, side } = (stored ?? {}) as Record<string, unknown>;
    return typeof main === "number" && typeof side === "number" ? { main, side } : undefined;
  } catch {
    return undefined; // a damaged entry counts as none
  }
}
