/*
 * Shows the parts that hold other content: tabs, clickable cards, attachments, an empty state and
 * a long virtual list. `Surfaces` keeps state for the card switches and for the file tab strip,
 * whose handlers replace that state instead of changing it in place. The two upper tab sets get
 * just a default value and need no state here.
 */
import { BookOpen, FileText, Globe, ListTodo, Plus, Sparkles, Upload } from "lucide-react";
import { useState } from "react";
import { AttachmentCard } from "../attachment-card.tsx";
import { Badge } from "../badge.tsx";
import { Card, ClickableCard, IconTile } from "../card.tsx";
import { EmptyState } from "../empty-state.tsx";
import { IconButton } from "../icon-button.tsx";
import { Switch } from "../switch.tsx";
import { TabStrip } from "../tab-strip.tsx";
import { TabList, TabPanel, Tabs } from "../tabs.tsx";
import { toast } from "../toast.tsx";
import { VirtualRows } from "../virtual-rows.tsx";
import { Sample } from "./sample.tsx";

/**
 * Built once when the module loads, from "Row 1" to "Row 10000". The list uses the text itself as
 * row key, so the texts have to stay unique.
 */
const ROWS = Array.from({ length: 10_000 }, (_, index) => `Row ${index + 1}`);

export function Surfaces() {
  // One entry per card, matched by index: the first card starts on, the second off. `on.with(1,
  // true)` returns a new array, [true, true], and leaves the old one as it was, so React sees a
  // change. `with` throws a RangeError for an index outside the array, so a third card needs a
  // third entry.
  const [on, setOn] = useState([true, false]);
  // Closing a tab filters by id, so closing "b" leaves "a", "c" and "d" in order. Ids must be
  // unique, or one close would remove several tabs. The titles mix short, long and Chinese text to
  // show how the strip copes with different widths.
  const [tabs, setTabs] = useState([
    { id: "a", title: "handover.py", icon: FileText },
    { id: "b", title: "Drift of moored thermistors in shallow water", icon: Globe },
    { id: "c", title: "README.md", icon: FileText },
    { id: "d", title: "浮标读数与安装深度的关系说明.md", icon: FileText },
  ]);
  // Id of the selected tab, not its position, so closing another tab does not shift the selection.
  const [active, setActive] = useState<string | null>("a");
  // The row height of 28 must match the `h-7` on the row's button, which is 1.75rem or 28 pixels
  // at the usual 16-pixel root size; at that height ten thousand rows come to 280,000 pixels. The
  // disabled "archive" tab has no panel, so enabling it means adding one. In the cards, index 0 is
  // falsy and picks the sparkles icon, while index 1 picks the book.
  return (
    <>
      <Sample title="Tabs">
        <Tabs defaultValue="personal">
          <TabList
            aria-label="Models"
            tabs={[
              { value: "personal", label: "Personal" },
              { value: "hosted", label: "Platform-hosted" },
              { value: "archive", label: "Archive", disabled: true },
            ]}
          />
          <TabPanel value="personal" className="pt-3">
            Your own models
          </TabPanel>
          <TabPanel value="hosted" className="pt-3">
            The platform's models
          </TabPanel>
        </Tabs>
        <Tabs defaultValue="stdio">
          <TabList
            look="pill"
            aria-label="Transport"
            tabs={["stdio", "http", "sse"].map((value) => ({ value, label: value }))}
          />
        </Tabs>
        <TabStrip
          aria-label="Open files"
          tabs={tabs}
          activeId={active}
          onSelect={setActive}
          onClose={(id) => setTabs(tabs.filter((tab) => tab.id !== id))}
          closeLabel="Close tab"
          end={<IconButton size="xs" icon={Plus} label="New tab" />}
        />
      </Sample>
      <Sample title="Cards that open, with a switch on them">
        <div className="grid grid-cols-2 gap-3">
          {["Time series", "Literature review"].map((name, index) => (
            <ClickableCard key={name} label={name} onClick={() => toast.info(`${name} opened`)}>
              <div className="flex items-start justify-between">
                <IconTile icon={index ? BookOpen : Sparkles} />
                <Switch
                  aria-label={`Enable ${name}`}
                  checked={on[index] === true}
                  onCheckedChange={(next) => setOn(on.with(index, next))}
                />
              </div>
              <p className="mt-2.5 font-medium">{name}</p>
              <p className="text-muted-foreground text-xs">Finds, reads and compares papers on a question</p>
            </ClickableCard>
          ))}
        </div>
      </Sample>
      <Sample title="Attachments">
        <div className="flex gap-2">
          <AttachmentCard
            name="stations"
            detail="text/csv"
            icon={FileText}
            onRemove={() => {}}
            removeLabel="Close"
          />
          <AttachmentCard name="site-map" detail="image/png" icon={FileText} state="uploading" />
        </div>
      </Sample>
      <Sample title="Empty state, list of ten thousand">
        <div className="grid grid-cols-2 gap-3">
          <Card>
            <EmptyState
              icon={ListTodo}
              title="No todos"
              description="Progress of complex tasks will appear here"
              className="h-40"
            />
          </Card>
          <Card className="h-40 overflow-hidden p-1">
            <VirtualRows rows={ROWS} rowKey={(row) => row} rowHeight={28} fade role="list" aria-label="Rows">
              {(row) => (
                <button
                  type="button"
                  className="flex h-7 w-full items-center gap-2 rounded-sm px-2 hover:bg-tint/5"
                >
                  {row}
                  <Badge outline icon={Upload}>
                    28 px
                  </Badge>
                </button>
              )}
            </VirtualRows>
          </Card>
        </div>
      </Sample>
    </>
  );
}
