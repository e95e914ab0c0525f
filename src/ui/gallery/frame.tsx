/*
 * Lays out a whole page from the kit's parts: a sidebar with navigation and a project list, and a
 * main area split in two. Two pieces of state are kept here, one for the folded project section
 * and one for the side pane; the sidebar's own toggle is placed without props. Most entries have
 * no click handler and serve to show an appearance, such as active, indented, muted or with a
 * status.
 */
import {
  Box,
  Ellipsis,
  FolderOpen,
  FolderTree,
  Grid2x2,
  Plus,
  Search,
  Settings,
  SquarePen,
} from "lucide-react";
import { useState } from "react";
import { Badge } from "../badge.tsx";
import { Button } from "../button.tsx";
import { CollapsibleSection } from "../collapsible-section.tsx";
import { IconButton } from "../icon-button.tsx";
import { Menu, MenuItem } from "../menu.tsx";
import { PageHeader } from "../page-header.tsx";
import { ResizableSplit } from "../resizable-split.tsx";
import { SidebarFrame, SidebarMain, SidebarPanel, SidebarToggle } from "../sidebar-frame.tsx";
import { SidebarItem } from "../sidebar-item.tsx";
import { Spinner } from "../spinner.tsx";
import { StatusDot } from "../status-dot.tsx";

/** The frame of a full page */
export function Frame() {
  // False means the project section is open. The section does not get a setter but a plain
  // `onToggle`, so the flip is done here.
  const [collapsed, setCollapsed] = useState(false);
  // Whether the side pane is shown. The "Add Provider" button flips it, which lets the split be
  // seen with one pane and with two.
  const [side, setSide] = useState(true);
  // One element used by four sidebar entries. An element is just a description, so React mounts a
  // separate menu for each place and opening one does not open the others. Anything added here
  // appears on all four.
  const actions = (
    <>
      <Menu trigger={<IconButton size="2xs" icon={Ellipsis} label="More actions" />} side="right">
        <MenuItem>Rename</MenuItem>
      </Menu>
      <IconButton size="2xs" icon={FolderTree} label="Files" />
    </>
  );
  // The shares of the split are chosen to fit each other: the defaults 68 and 32 add up to 100,
  // and so do the main pane's minimum of 40 and the side pane's maximum of 60. Change one of a
  // pair and the other has to follow; raising the main minimum to 50, for example, calls for a
  // side maximum of 50.
  return (
    <SidebarFrame>
      <SidebarPanel label="Sidebar">
        <div className="flex items-start justify-between pt-4 pr-2.5 pb-3 pl-[18px]">
          <div>
            <p className="font-semibold text-[16px] leading-5 tracking-[-0.022em]">Zodivu</p>
            <p className="text-2xs text-muted-foreground">0.7.12</p>
          </div>
          <SidebarToggle />
        </div>
        <div className="flex min-h-0 flex-1 flex-col gap-2.5 px-2.5">
          <nav aria-label="Start">
            <SidebarItem icon={SquarePen} label="New" raised />
            <SidebarItem icon={Search} label="Search" />
          </nav>
          <nav aria-label="Pages">
            <SidebarItem icon={Box} label="Connectors·Skills·Specialists" />
            <SidebarItem icon={Grid2x2} label="More" count={3} />
          </nav>
          <CollapsibleSection
            label="Projects"
            collapsed={collapsed}
            onToggle={() => setCollapsed(!collapsed)}
            actions={<IconButton size="2xs" icon={Plus} label="New project" />}
          >
            <SidebarItem icon={FolderOpen} label="reef-survey" actions={actions} />
            <SidebarItem
              indented
              active
              label="Bleaching forecast from buoy data"
              status={<Badge tone="success">Awaiting approval</Badge>}
              actions={actions}
            />
            <SidebarItem
              indented
              label="Fix the tide import for 2019"
              status={<Spinner label="Conversation running" />}
              actions={actions}
            />
            <SidebarItem
              indented
              label="Compare three interpolation methods"
              status={<StatusDot tone="brand" label="New reply" />}
              actions={actions}
            />
            <SidebarItem indented muted label="Load more" />
          </CollapsibleSection>
        </div>
        <div className="p-2.5">
          <SidebarItem icon={Settings} label="Settings" />
        </div>
      </SidebarPanel>
      <SidebarMain>
        <ResizableSplit
          storageKey="gallery:split"
          mainShare={{ default: 68, min: 40 }}
          sideShare={{ default: 32, min: 24, max: 60 }}
          sideVisible={side}
          main={
            <div className="mx-auto max-w-[56rem] px-6 pt-14">
              <PageHeader
                title="Model Config"
                description="Connect new model services via subscription / API Key / third-party proxy / local models"
                actions={
                  <Button variant="primary" icon={Plus} onClick={() => setSide(!side)}>
                    Add Provider
                  </Button>
                }
              />
            </div>
          }
          side={<div className="h-full bg-muted p-4">Side</div>}
        />
      </SidebarMain>
    </SidebarFrame>
  );
}
