/*
 * Puts everything that floats above the page on show, in working form: menus, popovers, dialogs,
 * sheets, the command palette, toasts and page-wide keys. Each group is a component with its own
 * local state, which it passes to the controls as value and change handler. Nothing is stored or
 * sent: actions end in a state change or a toast, and a save is played by a timer. Confirmations
 * and toasts are started by plain function calls from event handlers.
 */
import {
  Blocks,
  BookOpen,
  Ellipsis,
  GitBranch,
  Paperclip,
  Plus,
  Settings2,
  ShieldCheck,
  ShieldOff,
  Slash,
  Trash2,
} from "lucide-react";
import { useRef, useState } from "react";
import { askToConfirm } from "../alert-dialog.tsx";
import { Button } from "../button.tsx";
import { CommandPalette, CommandRow } from "../command-palette.tsx";
import { Dialog, DialogBody, DialogFooter } from "../dialog.tsx";
import { Field } from "../field.tsx";
import { IconButton } from "../icon-button.tsx";
import { InlineRename } from "../inline-rename.tsx";
import { ContextMenu, Menu, MenuCheckItem, MenuItem, MenuLabel, MenuSeparator, Submenu } from "../menu.tsx";
import { pageKeyIsFree } from "../page-keys.ts";
import { Popover } from "../popover.tsx";
import { ProgressBar } from "../progress-bar.tsx";
import { ProgressRing } from "../progress-ring.tsx";
import { RadioList } from "../radio-list.tsx";
import { SearchSelect } from "../search-select.tsx";
import { Sheet } from "../sheet.tsx";
import { TextInput } from "../text-input.tsx";
import { toast } from "../toast.tsx";
import { Sample } from "./sample.tsx";

/**
 * The groups share no state, so typing in the palette, for instance, renders only `Dialogs` again
 * and leaves the others alone.
 */
export function Floating() {
  return (
    <>
      <Sample title="Menus">
        <Menus />
      </Sample>
      <Sample title="Popovers and searched lists">
        <Popovers />
      </Sample>
      <Sample title="Dialogs, sheets, command palette">
        <Dialogs />
      </Sample>
      <Sample title="Toasts">
        <Toasts />
      </Sample>
      <Sample title="Page-wide keys">
        <PageKeys />
      </Sample>
    </>
  );
}

/**
 * The choices live here and not inside the menus, so they outlast the closing of a menu. Checked
 * marks come from comparing each row with the state: picking another model moves the mark and
 * changes the text of the trigger in the same render.
 */
function Menus() {
  const [assays, setAssays] = useState(true);
  // Has to be one of the names in `models`, or no row is marked at the start.
  const [model, setModel] = useState("reason-large");
  // One value for the whole list: "low" chosen in the details of one model shows as chosen in
  // those of all the others.
  const [effort, setEffort] = useState("high");
  const [mode, setMode] = useState("default");
  // Null means that nothing is being renamed and the menu shows; a string puts the rename field in
  // the menu's place. The test is against null, not for truth, so a field that has been cleared
  // stays open. Commit and cancel both go back to null and drop the text, and the next rename
  // starts from "Old name" again.
  const [draft, setDraft] = useState<string | null>(null);
  // Two named entries and model-1 to model-20 make 22 rows, for a menu whose height is capped by
  // `max-h-80`.
  const models = [
    "reason-large",
    "reason-mini",
    ...Array.from({ length: 20 }, (_, index) => `model-${index + 1}`),
  ];
  return (
    <div className="flex flex-wrap items-center gap-2">
      <Menu trigger={<Button>Add menu</Button>} className="w-54">
        <MenuItem icon={Paperclip} onSelect={() => toast.info("Add files or photos")}>
          Add files or photos
        </MenuItem>
        <MenuItem icon={Slash}>Slash commands</MenuItem>
        <Submenu icon={Blocks} label="Platform integrations">
          <MenuCheckItem checked={assays} onCheckedChange={setAssays}>
            Assays
          </MenuCheckItem>
          <MenuSeparator />
          <MenuItem icon={Plus}>Add integrations</MenuItem>
        </Submenu>
        <MenuSeparator />
        <MenuItem icon={BookOpen} disabledReason="The current agent has not loaded this skill">
          Literature review
        </MenuItem>
        <MenuSeparator />
        <MenuItem icon={Trash2} tone="destructive">
          Delete
        </MenuItem>
      </Menu>
      <Menu trigger={<Button>Model: {model}</Button>} className="max-h-80 w-56">
        <MenuLabel>Personal models</MenuLabel>
        {models.map((name) => (
          <MenuItem
            key={name}
            checked={name === model}
            onSelect={() => setModel(name)}
            details={
              <>
                <p className="font-medium">{name}</p>
                <RadioList
                  aria-label="Reasoning effort"
                  className="mt-2"
                  value={effort}
                  onValueChange={setEffort}
                  options={["low", "medium", "high"].map((value) => ({ value, label: value }))}
                />
              </>
            }
          >
            {name}
          </MenuItem>
        ))}
        <MenuSeparator />
        <MenuItem icon={Settings2}>Model settings</MenuItem>
      </Menu>
      <Menu trigger={<Button variant="ghost">Permission mode</Button>} className="w-75">
        <MenuLabel>Permission mode</MenuLabel>
        <MenuItem
          icon={ShieldCheck}
          checked={mode === "default"}
          onSelect={() => setMode("default")}
          description="Read operations run directly; write operations and network requests require approval"
        >
          Default
        </MenuItem>
        <MenuItem
          icon={ShieldOff}
          tone="destructive"
          checked={mode === "trusted"}
          onSelect={() => setMode("trusted")}
          description="Auto-approve all requests; trusted projects only"
        >
          Trusted access
        </MenuItem>
      </Menu>
      {draft === null ? (
        <Menu trigger={<IconButton icon={Ellipsis} label="More actions" />}>
          <MenuItem onSelect={() => setDraft("Old name")}>Rename</MenuItem>
          <MenuItem
            tone="destructive"
            onSelect={async () => {
              // The handler waits here until the question is answered; the toast follows only a
              // yes.
              if (await askToConfirm({ title: "Delete this conversation?", destructive: true }))
                toast.success("Gone");
            }}
          >
            Delete
          </MenuItem>
        </Menu>
      ) : (
        <InlineRename
          aria-label="New name"
          className="w-40"
          value={draft}
          onValueChange={setDraft}
          onCommit={() => setDraft(null)}
          onCancel={() => setDraft(null)}
        />
      )}
      <ContextMenu items={<MenuItem icon={Trash2}>Close tab</MenuItem>}>
        <span className="rounded-sm px-2 py-1 text-muted-foreground">Right click here</span>
      </ContextMenu>
    </div>
  );
}

/**
 * Shows a long searched list next to a popover that opens on hover. The ring takes a fraction and
 * the bar a percentage, so the same 150k of 200k is written as 0.75 in one and 75 in the other.
 */
function Popovers() {
  const [branch, setBranch] = useState("fix/handover-offset");
  // 2,002 names, from the two local ones to origin/1999. Each name is also its option's id, so no
  // two may be equal. Only names that start with "origin/" get the "Remote" note; for the first
  // two the expression gives false.
  const branches = [
    "fix/handover-offset",
    "main",
    ...Array.from({ length: 2000 }, (_, index) => `origin/${index}`),
  ];
  return (
    <div className="flex items-center gap-2">
      <SearchSelect
        trigger={<Button icon={GitBranch}>{branch}</Button>}
        searchPlaceholder="Search branches"
        emptyText="No matching branches"
        value={branch}
        onValueChange={setBranch}
        options={branches.map((name) => ({
          id: name,
          label: name,
          icon: GitBranch,
          note: name.startsWith("origin/") && "Remote",
        }))}
      />
      <Popover
        hoverDelay={200}
        side="top"
        align="end"
        className="w-66"
        aria-label="Context window"
        trigger={
          <IconButton
            icon={<ProgressRing fraction={0.75} tone="warning" />}
            label="Context window"
            tooltip={false}
          />
        }
      >
        <div className="flex justify-between">
          <span className="font-medium">Context window</span>
          <span className="text-muted-foreground text-xs tabular-nums">150k / 200k (75%)</span>
        </div>
        <ProgressBar label="Context window" percent={75} tone="warning" className="my-2" />
        <div className="text-right">
          <Button variant="link" size="xs">
            Compact session
          </Button>
        </div>
      </Popover>
    </div>
  );
}

/**
 * The dialog opens itself through its trigger and needs no open state here, while the sheet and
 * the palette are opened from separate buttons and are controlled by `open` and `palette`.
 */
function Dialogs() {
  const [open, setOpen] = useState(false);
  // Both sheet buttons share one sheet. The side is kept apart from `open`, so it still holds
  // while the sheet closes.
  const [side, setSide] = useState<"right" | "bottom">("right");
  const [palette, setPalette] = useState(false);
  // The palette shows its rows as given, so the filtering by this text happens below, ignoring
  // case: "BUOY" finds all three names, "m7" one. The rows are ready in the same render, which is
  // why `pending` is not passed. Choosing a row closes the palette but leaves the text for the
  // next opening.
  const [query, setQuery] = useState("");
  // Drives the spinner on Save and the dialog's lock together: while it is true, neither Escape, a
  // click outside nor the cross closes the dialog.
  const [busy, setBusy] = useState(false);
  return (
    <div className="flex flex-wrap gap-2">
      <Dialog
        title="Add provider"
        description="Connect a model service"
        locked={busy}
        trigger={<Button variant="primary">Dialog</Button>}
      >
        <DialogBody>
          <Field label="Name" required>
            <TextInput />
          </Field>
          <Field label="API Key" required>
            <TextInput type="password" defaultValue="sk-1234567890" />
          </Field>
        </DialogBody>
        <DialogFooter>
          <Button onClick={() => askToConfirm({ title: "Discard?", description: "Your changes are lost." })}>
            Discard
          </Button>
          <Button
            variant="primary"
            busy={busy}
            onClick={() => {
              // Plays a save that fails. The error toast appears at once, over a dialog that stays
              // locked for another 1000 ms until the timer lets go.
              setBusy(true);
              toast.error("Failed to save", { description: "The service did not answer." });
              setTimeout(() => setBusy(false), 1000);
            }}
          >
            Save
          </Button>
        </DialogFooter>
      </Dialog>
      {(["right", "bottom"] as const).map((name) => (
        <Button
          key={name}
          onClick={() => {
            // React batches both updates into one render, so the sheet never opens on the previous
            // side first.
            setSide(name);
            setOpen(true);
          }}
        >
          Sheet {name}
        </Button>
      ))}
      <Sheet
        open={open}
        onOpenChange={setOpen}
        side={side}
        title="Details"
        description="From one of the edges"
      >
        <DialogBody className="flex-1">Anything that fills the height</DialogBody>
      </Sheet>
      <Button onClick={() => setPalette(true)}>Search</Button>
      <CommandPalette
        label="Search conversations"
        placeholder="Search conversations"
        open={palette}
        onOpenChange={setPalette}
        query={query}
        onQueryChange={setQuery}
      >
        {["Bleaching forecast from buoy data", "Buoy M7 lost its reference", "Order list for buoy parts"]
          .filter((name) => name.toLowerCase().includes(query.toLowerCase()))
          .map((name, index) => (
            <CommandRow key={name} value={name} end={`${index + 3}m ago`} onSelect={() => setPalette(false)}>
              {name}
            </CommandRow>
          ))}
      </CommandPalette>
    </div>
  );
}

/**
 * Every toast starts from a click, with no state kept here. The action in the last one raises a
 * second toast from inside the first, which shows that a toast's own button can call `toast`
 * again.
 */
function Toasts() {
  return (
    <div className="flex gap-2">
      <Button onClick={() => toast.success("Project created")}>Success</Button>
      <Button
        onClick={() =>
          toast.error("Failed to create project", {
            description: "The folder cannot be read. Check its permissions and try again.",
          })
        }
      >
        Error
      </Button>
      <Button onClick={() => toast.warning("Could not detect the protocol; choose manually")}>Warning</Button>
      <Button
        onClick={() =>
          toast.info("Conversation deleted", {
            action: { label: "Undo", onClick: () => toast.success("Back again") },
          })
        }
      >
        Info
      </Button>
    </div>
  );
}

/** Counts the Enter and Escape presses that were free for the page. */
function PageKeys() {
  // Presses in the order they came, repeats included: Enter, Enter, Escape reads "Enter Enter
  // Escape". The prompt shows until the first one is counted.
  const [taken, setTaken] = useState<string[]>([]);
  // A ref and not state, because setting it must not cause another render.
  const listening = useRef(false);
  return (
    <output
      aria-label="Free keys"
      ref={() => {
        // The ref callback is a new function at each render, so React calls it again after every
        // counted press. Without this check each press would add a listener, and the next one
        // would be counted several times.
        if (listening.current) return;
        listening.current = true;
        // Listens on the document, so it hears presses from anywhere on the page, unless something
        // stops them on the way up.
        document.addEventListener("keydown", (event) => {
          if (["Enter", "Escape"].includes(event.key) && pageKeyIsFree(event)) {
            // The listener is the one made at the first call and sees only the `taken` of that
            // time; the updater form gets the current list instead, so earlier presses are not
            // lost.
            setTaken((keys) => [...keys, event.key]);
          }
        });
      }}
    >
      {taken.join(" ") || "Press Enter or Escape"}
    </output>
  );
}
