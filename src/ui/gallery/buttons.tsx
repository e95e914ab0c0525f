/*
 * Lays out the buttons in their states side by side, so that they can be compared at a glance. A
 * grid row for each variant, and one for the icon button, runs through the same six states; a last
 * line shows sizes, a joined group, a pressed button and one with a reason for being disabled. It
 * keeps no state, and the buttons have no click handlers.
 */
import { Check, ChevronDown, PanelRight, RefreshCw } from "lucide-react";
import { Button, type ButtonVariant } from "../button.tsx";
import { ButtonGroup } from "../button-group.tsx";
import { IconButton } from "../icon-button.tsx";
import { KeyHint } from "../key-hint.tsx";
import { Sample } from "./sample.tsx";

/**
 * One row each, in this order. The type rejects a misspelt name, but a variant left out here goes
 * unnoticed.
 */
const VARIANTS: ButtonVariant[] = [
  "primary",
  "secondary",
  "ghost",
  "destructive",
  "destructive-solid",
  "link",
];
/**
 * Class names that fix a look without the pointer or focus being there. They also serve as React
 * keys, so they must differ.
 */
const SHOWN = ["", "show-hover", "show-active", "show-focus"];

/**
 * The four looks from `SHOWN` plus disabled and busy, which are set through real props, fill the
 * six columns. Another look needs a wider `grid-cols-6` in both grids, or the last cell wraps out
 * of its row.
 */
export function Buttons() {
  return (
    <Sample title="Buttons: rest, hover, pressed, focus, disabled, busy">
      {VARIANTS.map((variant) => (
        <div key={variant} className="grid h-8 grid-cols-6 items-center justify-items-start">
          {SHOWN.map((shown) => (
            <Button
              key={shown}
              variant={variant}
              className={`${shown} ${variant === "link" ? "" : "px-2.5"}`}
            >
              Save
            </Button>
          ))}
          <Button variant={variant} className={variant === "link" ? "" : "px-2.5"} disabled>
            Save
          </Button>
          <Button variant={variant} className={variant === "link" ? "" : "px-2.5"} busy>
            Save
          </Button>
        </div>
      ))}
      <div className="grid h-8 grid-cols-6 items-center justify-items-start">
        {SHOWN.map((shown) => (
          <IconButton key={shown} icon={RefreshCw} label="Refresh" className={shown} />
        ))}
        <IconButton icon={RefreshCw} label="Refresh" disabled />
        <IconButton icon={RefreshCw} label="Refresh" busy />
      </div>
      <div className="flex flex-wrap items-center gap-3">
        <Button variant="primary">32</Button>
        <Button variant="primary" size="sm">
          28
        </Button>
        <Button size="xs">24</Button>
        <ButtonGroup>
          <Button variant="primary" icon={Check}>
            Allow
            <KeyHint keys={["↵"]} />
          </Button>
          <Button
            variant="primary"
            className="px-2"
            aria-label="More permission options"
            icon={ChevronDown}
          />
        </ButtonGroup>
        <IconButton icon={PanelRight} label="Side panel" pressed />
        <Button disabledReason="Enable this provider and fill in credentials first">With a reason</Button>
      </div>
    </Sample>
  );
}
