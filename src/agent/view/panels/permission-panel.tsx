/*
 * Asks whether an agent's tool call may go ahead and hands the id of the chosen option to
 * `onSelect`. The options are split into allowing and rejecting ones, and each side has a primary
 * option that a key can pick: Enter allows, Escape rejects. Rejecting options each get a button,
 * while the allowing ones share one button with a menu beside it. Wording and icons are worked out
 * from an option's kind, its name and the scope labels, so the same rules serve buttons and menu
 * alike. The panel keeps no state of its own.
 */
import { Check, CheckCheck, ChevronDown, ShieldAlert, X } from "lucide-react";
import { Fragment, type ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { DiffCard } from "#rich-text/diff/diff-card.tsx";
import type { PermissionOption } from "#service-api/messages.ts";
import type { AskedFor } from "#transcript/tool-calls/asked-for.ts";
import type { ToolInput } from "#transcript/tool-calls/readers.ts";
import { Badge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import { ButtonGroup } from "#ui/button-group.tsx";
import { Icon, type IconSource } from "#ui/icon.tsx";
import { KeyHint } from "#ui/key-hint.tsx";
import { Menu, MenuItem } from "#ui/menu.tsx";
import { AskingPanel, type PromptField } from "./asking-panel.tsx";
import type { PermissionScope } from "./permission-scope.ts";

/**
 * Translation keys by option kind, used where an option's own name isn't shown. A kind that has no
 * entry is worded as "Reject", in line with `isAllowKind`, which counts it among the rejecting
 * ones.
 */
const DEFAULT_LABELS: Record<string, string> = {
  allow_once: "chat.permissionAllowOnce",
  allow_always: "chat.permissionAllowAlways",
  reject_once: "chat.permissionRejectOnce",
  reject_always: "chat.permissionRejectAlways",
};

/**
 * Only the allowing kinds need an entry, since the rejecting buttons set their X themselves.
 */
const PERMISSION_KIND_ICONS: Record<string, IconSource> = { allow_once: Check, allow_always: CheckCheck };

/** Kinds of calls whose verb stands before what they want to do. */
const PERMISSION_VERB_KINDS = ["edit", "read", "execute", "search", "fetch"];

/** "Always allow", "Yes, always" and the like say nothing of their own. */
const MEANINGLESS_WORDS = 2;

/** The keys work only while the panel has the focus. */
const KEY_HINT = "-mr-1 opacity-40 group-focus/asking:opacity-100";

/**
 * Extends what the two readers of a request return, so that their results can be spread straight
 * into the props.
 */
interface PermissionPanelProps extends AskedFor, PermissionScope {
  /** Instead of the title. */
  presented?: ReactNode;
  /**
   * The order counts: where a side has no "once" option, its first one becomes the primary.
   */
  options: PermissionOption[];
  field: PromptField;
  /**
   * Gets the id and not the kind, because several options may share a kind.
   */
  onSelect(optionId: string): void;
}

/** What an agent wants to do, and the user's word on it. */
export function PermissionPanel({
  title,
  presented,
  detail,
  inputs = [],
  diffs,
  toolKind,
  forwarded,
  requesterAgentName,
  scope,
  options,
  field,
  onSelect,
}: PermissionPanelProps) {
  const { t } = useTranslation("agent");
  const { t: toolText } = useTranslation("harness-presentation");
  // Both lists keep the order in which the options came.
  const allowOptions = options.filter(isAllowKind);
  // Whatever isn't plainly an allowing kind lands here, so an unknown kind can't be picked with
  // Enter.
  const rejectOptions = options.filter((option) => !isAllowKind(option));
  // Enter should grant as little as possible. With `allow_always` listed before `allow_once`, it
  // still picks `allow_once`; only without such an option does the first allowing one take its
  // place. If there is none at all, this is undefined, and both the key's action and the button
  // group are absent.
  const primaryAllow = allowOptions.find((option) => option.kind === "allow_once") ?? allowOptions[0];
  // Chosen like the primary allowing option: Escape rejects this once if it can, and has no action
  // when nothing rejects.
  const primaryReject = rejectOptions.find((option) => option.kind === "reject_once") ?? rejectOptions[0];
  // False for a kind outside the list, which both the spoken text and the markup then leave out.
  const verb = PERMISSION_VERB_KINDS.includes(toolKind) && toolText(`toolCall.${toolKind}.verb`);

  // The scope labels are compared first, because they tell apart options that may share the kind
  // `allow_always`. Take two such options, "A" and "B", with "A" as the subagent label: the first
  // reads "Always allow (this subagent)", the second keeps its name "B". A lone `allow_always`
  // named "Yes, always" just reads "Always allow".
  function label(option: PermissionOption): string {
    if (option.name && option.name === scope?.subagentLabel) return t("chat.permissionScopeSubagent");
    if (option.name && option.name === scope?.servingSessionLabel) return t("chat.permissionScopeSession");
    // The count includes the option itself, hence more than one.
    const isOneOfSeveral = options.filter((each) => each.kind === option.kind).length > 1;
    if (isOneOfSeveral && option.name) return option.name;
    return t(DEFAULT_LABELS[option.kind] ?? "chat.permissionRejectOnce");
  }

  /** What "always" means, where the agent says more of it than we do. */
  function scopeOf(option: PermissionOption): string | undefined {
    // A name is left out if it is the label already or has two words at most. "Always allow"
    // splits into 2 words and adds nothing; "Always allow npm test" splits into 4, so it goes
    // under the label "Always allow".
    const isTold = label(option) === option.name || option.name.split(/\s+/).length <= MEANINGLESS_WORDS;
    // "Once" options get no description, however long their names are.
    return option.kind.endsWith("_always") && !isTold ? option.name : undefined;
  }

  // `presented` replaces only the visible verb and title. The spoken text is still put together
  // from the plain strings, as a React node can't be joined into it.
  return (
    <AskingPanel
      label={t("workspace.permissionTitle")}
      spoken={[t("workspace.permissionTitle"), verb, title, detail, ...inputs.map(({ value }) => value)]
        .filter(Boolean)
        .join(" · ")}
      field={field}
      keys={{
        Enter: primaryAllow && (() => onSelect(primaryAllow.optionId)),
        Escape: primaryReject && (() => onSelect(primaryReject.optionId)),
      }}
      className="px-4 pt-3.5 pb-3"
    >
      <div className="flex items-center gap-2">
        <Icon of={ShieldAlert} className="text-warning" />
        <h2 className="font-semibold">{t("workspace.permissionTitle")}</h2>
        {forwarded && (
          <Badge>{[t("chat.permissionSubagent"), requesterAgentName].filter(Boolean).join(" · ")}</Badge>
        )}
      </div>
      <div className="mt-1.5 whitespace-pre-line [overflow-wrap:anywhere]">
        {presented ?? (
          <>
            {verb && <span className="mr-2 text-muted-foreground">{verb}</span>}
            {title}
          </>
        )}
      </div>
      {detail && (
        <pre className="mt-2.5 max-h-48 overflow-y-auto whitespace-pre-wrap rounded-lg border bg-code px-3 py-2 font-mono text-xs leading-5 [overflow-wrap:anywhere]">
          {detail}
        </pre>
      )}
      {inputs.length > 0 && <ToolInputs inputs={inputs} />}
      {diffs.map((diff, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: one call may change a file in several places
        <div key={index} className="mt-2.5">
          <DiffCard {...diff} bare={diffs.length === 1} short />
        </div>
      ))}
      <div className="mt-3 flex flex-wrap justify-end gap-2">
        {rejectOptions.map((option) => (
          <Button
            key={option.optionId}
            icon={X}
            title={option.name || label(option)}
            onClick={() => onSelect(option.optionId)}
          >
            {label(option)}
            {option === primaryReject && <KeyHint keys={["Esc"]} className={KEY_HINT} />}
          </Button>
        ))}
        {primaryAllow && (
          <ButtonGroup>
            <Button
              variant="primary"
              icon={iconOf(primaryAllow)}
              title={primaryAllow.name || label(primaryAllow)}
              onClick={() => onSelect(primaryAllow.optionId)}
            >
              {label(primaryAllow)}
              <KeyHint keys={["↵"]} className={KEY_HINT} />
            </Button>
            {allowOptions.length > 1 && (
              <Menu
                side="top"
                align="end"
                trigger={
                  <Button
                    variant="primary"
                    aria-label={t("chat.permissionMoreOptions")}
                    icon={ChevronDown}
                    className="px-2"
                  />
                }
              >
                {allowOptions.map((option) => (
                  <MenuItem
                    key={option.optionId}
                    icon={iconOf(option)}
                    description={scopeOf(option)}
                    onSelect={() => onSelect(option.optionId)}
                  >
                    {label(option)}
                  </MenuItem>
                ))}
              </Menu>
            )}
          </ButtonGroup>
        )}
      </div>
    </AskingPanel>
  );
}

/**
 * Lists the inputs in a box that scrolls beyond its greatest height, so that long values don't
 * push the buttons away. The names serve as React keys and have to differ within one call.
 */
function ToolInputs({ inputs }: { inputs: ToolInput[] }) {
  return (
    <dl className="mt-2.5 grid max-h-48 grid-cols-[auto_1fr] gap-x-4 gap-y-1 overflow-y-auto rounded-lg border bg-code px-3 py-2 text-xs leading-5">
      {inputs.map(({ name, value }) => (
        <Fragment key={name}>
          <dt className="max-w-40 text-muted-foreground [overflow-wrap:anywhere]">{name}</dt>
          <dd className="min-w-0 whitespace-pre-wrap font-mono [overflow-wrap:anywhere]">{value}</dd>
        </Fragment>
      ))}
    </dl>
  );
}

/**
 * Decides on which side of the panel an option stands, and so which key may reach it. A further
 * allowing kind has to be added here as well as to the tables of labels and icons.
 */
function isAllowKind(option: PermissionOption): boolean {
  return option.kind === "allow_once" || option.kind === "allow_always";
}

/**
 * Looks the icon up by kind, for the primary button and the menu items alike.
 */
function iconOf(option: PermissionOption): IconSource {
  return PERMISSION_KIND_ICONS[option.kind] ?? X;
}
