import { Trash2 } from "lucide-react";
import { askToConfirm } from "../alert-dialog.tsx";
import { Badge } from "../badge.tsx";
import { Button, type ButtonVariant } from "../button.tsx";
import { Dialog, DialogBody, DialogFooter } from "../dialog.tsx";
import { Disclosure, DisclosurePanel, DisclosureTrigger } from "../disclosure.tsx";
import { EmptyState } from "../empty-state.tsx";
import { IconButton } from "../icon-button.tsx";
import { Menu, MenuCheckItem, MenuItem, MenuLabel, MenuSeparator, Submenu } from "../menu.tsx";
import { Select } from "../select.tsx";
import { SkeletonRows } from "../skeleton.tsx";
import { StatusDot } from "../status-dot.tsx";
import { TextInput } from "../text-input.tsx";
import { Textarea } from "../textarea.tsx";
import { toast } from "../toast.tsx";
import { TruncatedText } from "../truncated-text.tsx";

const VARIANTS: ButtonVariant[] = [
  "primary",
  "secondary",
  "ghost",
  "destructive",
  "destructive-solid",
  "link",
];

export function Buttons() {
  return (
    <div className="flex flex-col gap-4 p-10">
      {VARIANTS.map((variant) => (
        <div key={variant} className="flex items-center gap-4">
          <Button variant={variant}>Save</Button>
          <Button variant={variant} className="show-hover">
            Save
          </Button>
          <Button variant={variant} className="show-active">
            Save
          </Button>
          <Button variant={variant} className="show-focus">
            Save
          </Button>
          <Button variant={variant} disabled>
            Save
          </Button>
          <Button variant={variant} disabledReason="Nothing to save">
            Save
          </Button>
          <Button variant={variant} busy>
            Save
          </Button>
        </div>
      ))}
      <div className="flex items-center gap-4">
        <IconButton icon={Trash2} label="Delete" />
        <StatusDot tone="success" label="Connected" />
        <Badge tone="success">Awaiting approval</Badge>
        <TruncatedText className="w-20">A long name that is cut</TruncatedText>
      </div>
      <TextInput className="w-60" placeholder="Name" />
      <Textarea className="w-60" placeholder="Notes" />
      <Select
        className="w-60"
        aria-label="Language"
        value="en"
        onValueChange={() => {}}
        options={[
          { value: "en", label: "English" },
          { value: "zh", label: "中文" },
        ]}
      />
      <Menu trigger={<Button>Menu</Button>}>
        <MenuLabel>Things</MenuLabel>
        <MenuItem icon={Trash2}>One</MenuItem>
        <MenuItem checked>Two</MenuItem>
        <MenuItem disabledReason="Not now">Three</MenuItem>
        <MenuCheckItem checked onCheckedChange={() => {}}>
          Four
        </MenuCheckItem>
        <Submenu label="More">
          <MenuItem>Five</MenuItem>
        </Submenu>
        <MenuSeparator />
        <MenuItem icon={Trash2} tone="destructive">
          Delete
        </MenuItem>
      </Menu>
      <Dialog title="Add provider" trigger={<Button>Dialog</Button>}>
        <DialogBody>
          <TextInput />
        </DialogBody>
        <DialogFooter>
          <Button variant="primary" onClick={() => toast.success("Saved", { description: "x" })}>
            Save
          </Button>
        </DialogFooter>
      </Dialog>
      <Button
        onClick={async () =>
          toast.info(
            String(await askToConfirm({ title: "Delete?", description: "Gone for good", destructive: true })),
          )
        }
      >
        Ask
      </Button>
      <Disclosure>
        <DisclosureTrigger chevron>More</DisclosureTrigger>
        <DisclosurePanel>Inside</DisclosurePanel>
      </Disclosure>
      <EmptyState icon={Trash2} title="Nothing" description="Yet" />
      <SkeletonRows />
    </div>
  );
}
