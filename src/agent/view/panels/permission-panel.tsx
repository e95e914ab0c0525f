import { Check, CheckCheck, ChevronDown, ShieldAlert, X } from "lucide-react";
import { useEffect, useRef } from "react";
import { useTranslation } from "react-i18next";
import { DiffCard } from "#rich-text/diff/diff-card.tsx";
import type { PermissionOption } from "#service-api/messages.ts";
import { Badge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import { ButtonGroup } from "#ui/button-group.tsx";
import { Icon, type IconSource } from "#ui/icon.tsx";
import { KeyHint } from "#ui/key-hint.tsx";
import { Menu, MenuItem } from "#ui/menu.tsx";
import { pageKeyIsFree } from "#ui/page-keys.ts";
import type { AskedFor } from "./asked-for.ts";
import type { PermissionScope } from "./permission-scope.ts";
import { StopButton } from "./stop-button.tsx";

/** A reader who was just typing must not answer a question that appears under the keys. */
const KEYS_IGNORED_MS = 300;

const DEFAULT_LABELS: Record<string, string> = {
  allow_once: "chat.permissionAllowOnce",
  allow_always: "chat.permissionAllowAlways",
  reject_once: "chat.permissionRejectOnce",
  reject_always: "chat.permissionRejectAlways",
};

const PERMISSION_KIND_ICONS: Record<string, IconSource> = { allow_once: Check, allow_always: CheckCheck };

/** Kinds of calls whose verb stands before what they want to do. */
const PERMISSION_VERB_KINDS = ["edit", "read", "execute", "search", "fetch"];

interface PermissionPanelProps extends AskedFor, PermissionScope {
  options: PermissionOption[];
  onSelect(optionId: string): void;
  onStop(): void;
}

/** What an agent wants to do, and the user's word on it. */
export function PermissionPanel({
  title,
  detail,
  diffs,
  toolKind,
  forwarded,
  requesterAgentName,
  scope,
  options,
  onSelect,
  onStop,
}: PermissionPanelProps) {
  const { t } = useTranslation("agent");
  const { t: toolText } = useTranslation("harness-presentation");
  const allowOptions = options.filter(isAllowKind);
  const rejectOptions = options.filter((option) => !isAllowKind(option));
  const primaryAllow = allowOptions.find((option) => option.kind === "allow_once") ?? allowOptions[0];
  const primaryReject = rejectOptions.find((option) => option.kind === "reject_once") ?? rejectOptions[0];
  const acceptsKeys = useSettledAfter(KEYS_IGNORED_MS);
  usePageKeys({
    Enter: primaryAllow && (() => acceptsKeys() && onSelect(primaryAllow.optionId)),
    Escape: primaryReject && (() => acceptsKeys() && onSelect(primaryReject.optionId)),
  });

  function label(option: PermissionOption): string {
    if (option.name && option.name === scope?.subagentLabel) return t("chat.permissionScopeSubagent");
    if (option.name && option.name === scope?.servingSessionLabel) return t("chat.permissionScopeSession");
    const isOneOfSeveral = options.filter((each) => each.kind === option.kind).length > 1;
    if (isOneOfSeveral && option.name) return option.name;
    return t(DEFAULT_LABELS[option.kind] ?? "chat.permissionRejectOnce");
  }

  /** A key press that presses a focused button counts as a click without a pointer. */
  const choose = (option: PermissionOption) => (event: { detail: number }) => {
    if (event.detail === 0 && !acceptsKeys()) return;
    onSelect(option.optionId);
  };

  return (
    <section
      aria-label={t("workspace.permissionTitle")}
      className="rounded-3xl bg-popover px-4 pt-3.5 pb-3 shadow-md"
    >
      <div className="flex items-center gap-2">
        <Icon of={ShieldAlert} className="text-warning" />
        <h2 className="font-semibold">{t("workspace.permissionTitle")}</h2>
        {forwarded && (
          <Badge>{[t("chat.permissionSubagent"), requesterAgentName].filter(Boolean).join(" · ")}</Badge>
        )}
      </div>
      <p className="mt-1.5 whitespace-pre-line [overflow-wrap:anywhere]">
        {PERMISSION_VERB_KINDS.includes(toolKind) && (
          <span className="mr-2 text-muted-foreground">{toolText(`toolCall.${toolKind}.verb`)}</span>
        )}
        {title}
      </p>
      {detail && (
        <pre className="mt-2.5 max-h-48 overflow-y-auto whitespace-pre-wrap rounded-lg border bg-code px-3 py-2 font-mono text-xs leading-5 [overflow-wrap:anywhere]">
          {detail}
        </pre>
      )}
      {diffs.map((diff, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: one call may change a file in several places
        <div key={index} className="mt-2.5">
          <DiffCard {...diff} bare={diffs.length === 1} short />
        </div>
      ))}
      <div className="mt-3 flex flex-wrap justify-end gap-2">
        <StopButton onStop={onStop} />
        {rejectOptions.map((option) => (
          <Button
            key={option.optionId}
            icon={X}
            title={option.name || label(option)}
            onClick={choose(option)}
          >
            {label(option)}
            {option === primaryReject && <KeyHint keys={["Esc"]} className="-mr-1" />}
          </Button>
        ))}
        {primaryAllow && (
          <ButtonGroup>
            <Button
              variant="primary"
              autoFocus
              icon={iconOf(primaryAllow)}
              title={primaryAllow.name || label(primaryAllow)}
              onClick={choose(primaryAllow)}
            >
              {label(primaryAllow)}
              <KeyHint keys={["↵"]} className="-mr-1" />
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
    </section>
  );
}

function isAllowKind(option: PermissionOption): boolean {
  return option.kind === "allow_once" || option.kind === "allow_always";
}

function iconOf(option: PermissionOption): IconSource {
  return PERMISSION_KIND_ICONS[option.kind] ?? X;
}

/** Keys that work wherever the focus is, as long as nothing else on the page needs them. */
function usePageKeys(actions: Record<string, (() => void) | undefined | false>): void {
  useEffect(() => {
    function onKeyDown(event: KeyboardEvent) {
      const action = !event.metaKey && !event.ctrlKey && !event.altKey && actions[event.key];
      if (!action || !pageKeyIsFree(event)) return;
      event.preventDefault();
      action();
    }
    document.addEventListener("keydown", onKeyDown);
    return () => document.removeEventListener("keydown", onKeyDown);
  });
}

/** Whether so much time has passed since the component appeared. */
function useSettledAfter(milliseconds: number): () => boolean {
  const shownAt = useRef(0);
  useEffect(() => {
    shownAt.current = performance.now();
  }, []);
  return () => performance.now() - shownAt.current >= milliseconds;
}
