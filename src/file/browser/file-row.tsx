/*
 * Draws one line of the file list: indentation with guide lines, a button that acts as the tree
 * item, and a menu at the right edge. The row keeps no state about selection, focus or folding;
 * these come as props, and its events go back through callbacks. What it does keep is whether its
 * menu has been built, which begins with a cheap placeholder button and swaps in the real one when
 * needed.
 */
import { ChevronRight, Ellipsis, Folder, FolderOpen } from "lucide-react";
import { type ReactNode, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useTranslation } from "react-i18next";
import { classNames } from "#ui/class-names.ts";
import { Icon } from "#ui/icon.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { Menu } from "#ui/menu.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { fileIconFor } from "../file-kinds.ts";
import type { FileTreeRow } from "./file-tree-rows.ts";

/**
 * Both the padding and the spacing of the guide lines use this, so that they stay in step.
 */
const STEP_PX = 14;

/** Where a row's own content begins, behind a thin line for each folder that it lies in. */
export function Indent({ depth, children }: { depth: number; children: ReactNode }) {
  // At depth 2 the content begins at 2 * 14 + 8 = 36 px, and the strip behind it is 28 px wide
  // with a line every 14, which makes two. At depth 0 the strip has no width and no line shows.
  return (
    <div
      className="relative flex h-6 min-w-0 flex-1 items-center"
      style={{ paddingLeft: depth * STEP_PX + 8 }}
    >
      <span
        aria-hidden
        className="absolute inset-y-0 left-3.5 bg-[linear-gradient(to_right,var(--border)_1px,transparent_1px)]"
        style={{ width: depth * STEP_PX, backgroundSize: STEP_PX }}
      />
      {children}
    </div>
  );
}

export function FileRow({
  row: { entry, depth, expanded },
  index,
  showsPath,
  isFolding,
  isSelected,
  isReachable,
  onNear,
  onFocus,
  onOpen,
  menu,
}: {
  row: FileTreeRow & { kind: "entry" };
  index: number;
  /** It stands among files of other folders. */
  showsPath: boolean;
  /** It is a folder that shows its content below. */
  isFolding: boolean;
  isSelected: boolean;
  /** The Tab key leads to this one of all rows. */
  isReachable: boolean;
  onNear(): void;
  onFocus(): void;
  onOpen(): void;
  /** Entries of its menu. */
  menu?: ReactNode;
}) {
  // Levels count from 1 for assistive technology, so depth 0 is level 1. A row that doesn't fold
  // leaves `aria-expanded` out altogether, since false would announce it as a closed folder. The
  // path is left out where it equals the name, as for a file at the top of the workspace.
  return (
    <RowWithMenu isSelected={isSelected} isReachable={isReachable} menu={menu}>
      <Indent depth={depth}>
        <button
          type="button"
          role="treeitem"
          data-row={index}
          aria-level={depth + 1}
          aria-selected={isSelected}
          aria-expanded={isFolding ? expanded : undefined}
          tabIndex={isReachable ? 0 : -1}
          onPointerEnter={onNear}
          onFocus={onFocus}
          onClick={onOpen}
          className="-outline-offset-2 flex h-full min-w-0 flex-1 items-center gap-1.5 rounded-sm pr-7"
        >
          <span className="grid size-3 shrink-0 place-items-center text-muted-foreground">
            {isFolding && (
              <Icon
                of={ChevronRight}
                size={12}
                className={classNames("transition-[rotate] duration-200", expanded && "rotate-90")}
              />
            )}
          </span>
          <Icon
            of={entry.kind === "dir" ? (expanded ? FolderOpen : Folder) : fileIconFor(entry.name)}
            size={14}
            className="text-muted-foreground"
          />
          {showsPath && entry.path !== entry.name ? (
            <span className="flex min-w-0 flex-1 items-baseline gap-1.5">
              <TruncatedText tooltipSide="right" className="max-w-7/10 shrink-0">
                {entry.name}
              </TruncatedText>
              <TruncatedText tooltipSide="right" className="font-normal text-muted-foreground text-xs">
                {entry.path}
              </TruncatedText>
            </span>
          ) : (
            <TruncatedText tooltipSide="right">{entry.name}</TruncatedText>
          )}
        </button>
      </Indent>
    </RowWithMenu>
  );
}

/** A folder may bring many rows at once, so a row's menu is made when the pointer or the focus comes to it. */
function RowWithMenu({
  isSelected,
  isReachable,
  menu,
  children,
}: {
  isSelected: boolean;
  isReachable: boolean;
  menu?: ReactNode;
  children: ReactNode;
}) {
  const { t } = useTranslation("file");
  // Goes from false to true once and stays there, so a menu that has been built isn't thrown away
  // when the pointer leaves.
  const [isAwake, setAwake] = useState(false);
  // The span stays while the button inside it is exchanged, so the new button can be found through
  // it.
  const place = useRef<HTMLSpanElement>(null);
  // Renders before it returns, so the real menu button already stands in the document for whatever
  // comes next. `onFocus` does with the plain setter, as no step there waits for the result.
  const wake = () => flushSync(() => setAwake(true));
  // Once awake, the row drops its pointer handler, and further passes of the pointer force no more
  // renders. The menu's button is reachable by Tab only in the row that is reachable itself, so
  // Tab doesn't stop at each row's menu.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only gets the menu inside ready
    <div
      onPointerEnter={isAwake ? undefined : wake}
      onFocus={() => setAwake(true)}
      className={classNames(
        "group/file hover-fade relative flex h-6 items-center rounded-sm",
        isSelected ? "bg-tint/8 font-medium" : "hover:bg-tint/5",
      )}
    >
      {children}
      {menu && (
        <span
          ref={place}
          className="absolute right-1 flex opacity-0 focus-within:opacity-100 group-hover/file:opacity-100 has-data-popup-open:opacity-100"
        >
          {isAwake ? (
            <Menu
              align="end"
              trigger={
                <IconButton
                  icon={Ellipsis}
                  size="2xs"
                  label={t("moreActions")}
                  tabIndex={isReachable ? 0 : -1}
                />
              }
            >
              {menu}
            </Menu>
          ) : (
            <button
              type="button"
              tabIndex={-1}
              aria-label={t("moreActions")}
              className="size-5"
              onClick={() => {
                // A click can come without pointer or focus, for instance from assistive
                // technology. Waking must go first: it replaces this placeholder, and the click is
                // then repeated on the real button. In the other order the query would find the
                // placeholder again.
                wake();
                place.current?.querySelector("button")?.click();
              }}
            />
          )}
        </span>
      )}
    </div>
  );
}
