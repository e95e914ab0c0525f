/*
 * Lists the MCP servers, built-in ones first and then the user's own, and lets the user add, edit,
 * switch, check and delete the latter. `McpPage` holds the dialog's state and does all the calls
 * to the service; the cards get data and callbacks only. A saved server is checked right after the
 * dialog closes. What a card shows comes from a check made in this session if there is one, and
 * otherwise from the server's stored last check, provided it is recent enough.
 */
import { Clock, Plug, Plus, RefreshCw } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { pluginNamespace } from "#plugin-ui/look-ups.ts";
import type { BuiltinMcpServer, McpCheck, McpServer, McpServerInput } from "#service-api/mcp.ts";
import { failureText } from "#service-client/client/failure-text.ts";
import { useMcpServers } from "#service-client/queries/mcp.ts";
import { askToConfirm } from "#ui/alert-dialog.tsx";
import { Badge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import { Card, ClickableCard, IconTile } from "#ui/card.tsx";
import type { IconSource } from "#ui/icon.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { Switch } from "#ui/switch.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { EmptyList } from "../../empty-list.tsx";
import { CountedSection } from "../counted-section.tsx";
import { orSayWhy } from "../or-say-why.ts";
import { SettingsPage } from "../settings-page.tsx";
import { McpServerDialog } from "./mcp-server-dialog.tsx";
import { McpStatusDot } from "./mcp-status-dot.tsx";
import { McpToolChips } from "./mcp-tool-chips.tsx";
import { TRANSPORT_ICONS } from "./transports.ts";

/** What was found out longer ago says nothing any more. */
const MCP_CHECK_TTL_MS = 7 * 24 * 60 * 60 * 1000;

/** Servers that give agents further tools: those of the program, and the user's own. */
export function McpPage() {
  const { t } = useTranslation("agent");
  // `checks` collects what remains, of which `checkResults` and `checkingIds` are used below, both
  // looked up by server id.
  const { state, query, createServer, updateServer, deleteServer, checkServer, ...checks } = useMcpServers();
  // While the dialog fades out it still shows what it was about.
  const [dialog, setDialog] = useState<{ open: boolean; editing?: McpServer }>({ open: false });
  // Changes only `open` and carries `editing` over. Clearing it here would turn the dialog from
  // editing to adding while it is still visible. For a new server the key is left out.
  const closeDialog = () => setDialog(({ editing }) => ({ open: false, ...(editing && { editing }) }));
  // `Object.values` makes a new array, so sorting it in place leaves the query's data untouched.
  // Lower `sortIndex` comes first.
  const servers = Object.values(state.servers).sort((a, b) => a.sortIndex - b.sortIndex);

  // Whether the dialog was opened with a server decides between updating and creating.
  async function save(input: McpServerInput) {
    const { editing } = dialog;
    await orSayWhy(async () => {
      const { id } = await (editing ? updateServer(editing.id, input) : createServer(input));
      // Reached only after the service has accepted the input. If the call rejects, this is
      // skipped and the dialog stays open with what the user typed.
      closeDialog();
      // Nobody has asked for it; the card goes on showing what it knows.
      checkServer(id).catch(() => {});
    });
  }

  async function remove(id: string) {
    // The dialog closes before the question appears, so the two don't lie on top of each other.
    // Whoever declines is back at the list, not in the form.
    closeDialog();
    const confirmed = await askToConfirm({
      title: t("mcp.deleteTitle"),
      description: t("mcp.deleteBody"),
      confirmLabel: t("mcp.delete"),
      cancelLabel: t("mcp.cancel"),
      destructive: true,
    });
    if (confirmed) await orSayWhy(() => deleteServer(id));
  }

  return (
    <SettingsPage
      title={t("mcp.title")}
      actions={
        <Button variant="primary" icon={Plus} onClick={() => setDialog({ open: true })}>
          {t("mcp.add")}
        </Button>
      }
    >
      <CountedSection title={t("mcp.builtinSection")} count={state.builtin.length}>
        {state.builtin.map((server) => (
          <BuiltinCard key={server.name} server={server} />
        ))}
      </CountedSection>
      <CountedSection title={t("mcp.customSection")} count={servers.length} description={t("mcp.customDesc")}>
        {servers.length === 0 && <EmptyList query={query} icon={Plug} title={t("mcp.empty")} />}
        {servers.map((server) => (
          <ServerCard
            key={server.id}
            server={server}
            result={checks.checkResults[server.id] ?? recentLastCheck(server)}
            checking={checks.checkingIds[server.id] ?? false}
            onOpen={() => setDialog({ open: true, editing: server })}
            onCheck={() => void orSayWhy(() => checkServer(server.id))}
            onSwitch={(enabled) => void orSayWhy(() => updateServer(server.id, { enabled }))}
          />
        ))}
      </CountedSection>
      <McpServerDialog
        open={dialog.open}
        editing={dialog.editing}
        onOpenChange={(open) => !open && closeDialog()}
        onSubmit={save}
        onRequestDelete={remove}
      />
    </SettingsPage>
  );
}

/**
 * A check from six days ago is still shown, one from eight days ago is not; at exactly seven days
 * it is already dropped. Undefined also stands for a server that was never checked, so the card
 * makes no difference between the two.
 */
function recentLastCheck({ lastCheck }: McpServer): McpCheck | undefined {
  return lastCheck && Date.now() - lastCheck.checkedAt < MCP_CHECK_TTL_MS ? lastCheck : undefined;
}

/**
 * Unlike the user's own servers, these have no switch, no check and no dialog. Their dot is fixed
 * to connected.
 */
function BuiltinCard({ server }: { server: BuiltinMcpServer }) {
  const { name, transport, descriptionKey, descriptionPluginId, tools } = server;
  const { t } = useTranslation("agent");
  // The description may belong to a plugin and is then looked up in that plugin's namespace. Hooks
  // can't be called conditionally, so the choice is made in the argument and falls back to
  // `agent`.
  const { t: tOfPlugin } = useTranslation(
    descriptionPluginId ? pluginNamespace(descriptionPluginId) : "agent",
  );
  return (
    <Card className="flex gap-3 p-3">
      <ServerIcon
        icon={BUILTIN_MCP_ICONS[name] ?? iconOf(transport)}
        dot={<McpStatusDot result={CONNECTED} checking={false} />}
      />
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <span className="flex min-w-0 items-center gap-2">
          <TruncatedText className="font-medium">{name}</TruncatedText>
          <Badge>{t("mcp.builtinBadge")}</Badge>
        </span>
        <p className="text-muted-foreground text-xs">{tOfPlugin(descriptionKey)}</p>
        {tools && <Tools tools={tools} />}
      </div>
    </Card>
  );
}

/** Others are shown by how they are reached. */
const BUILTIN_MCP_ICONS: Record<string, IconSource> = { "orvek-cron": Clock };

/** They run in the service itself. */
const CONNECTED = { status: "connected" } as const;

/**
 * Keeps no state: the switch shows `server.enabled` and the dot shows `result`. Tools appear only
 * after a successful check and the error text only after a failed one; with no result there is
 * neither. A failure without a text of its own gets a general one.
 */
function ServerCard({
  server,
  result,
  checking,
  onOpen,
  onCheck,
  onSwitch,
}: {
  server: McpServer;
  result: McpCheck | undefined;
  checking: boolean;
  onOpen: () => void;
  onCheck: () => void;
  onSwitch: (enabled: boolean) => void;
}) {
  const { t } = useTranslation("agent");
  const { name, transport, enabled } = server;
  // For display only: the command `npx` with the arguments `-y` and `demo` reads "npx -y demo".
  // Arguments with spaces are not quoted, so the text can't be split back into its parts. Remote
  // servers show their URL.
  const address =
    server.transport === "stdio" ? [server.command, ...(server.args ?? [])].join(" ").trim() : server.url;
  return (
    <ClickableCard label={name} onClick={onOpen} className="flex gap-3">
      <ServerIcon icon={iconOf(transport)} dot={<McpStatusDot result={result} checking={checking} />} />
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <div className="flex items-center gap-2">
          <TruncatedText className="min-w-0 flex-1 font-medium">{name}</TruncatedText>
          <IconButton
            icon={RefreshCw}
            size="sm"
            label={t("mcp.check")}
            disabled={checking}
            onClick={onCheck}
          />
          <Switch aria-label={name} checked={enabled} onCheckedChange={onSwitch} />
        </div>
        <TruncatedText className="font-mono text-muted-foreground text-xs">{address}</TruncatedText>
        {result?.status === "connected" && <Tools tools={result.tools} />}
        {result?.status === "failed" && (
          // Begins at the end, where programs that complain at length say what is wrong.
          <div
            // biome-ignore lint/a11y/noNoninteractiveTabindex: The keyboard scrolls it.
            tabIndex={0}
            className="flex max-h-60 flex-col-reverse overflow-y-auto rounded-xs"
          >
            <p className="whitespace-pre-line text-destructive text-xs wrap-anywhere">
              {failureText({ ...result, error: result.error ?? t("mcp.failed") })}
            </p>
          </div>
        )}
      </div>
    </ClickableCard>
  );
}

/**
 * The cast only lets any string be looked up; a transport without an icon of its own gets `Plug`.
 */
const iconOf = (transport: string) => TRANSPORT_ICONS[transport as keyof typeof TRANSPORT_ICONS] ?? Plug;

/**
 * The dot sits on a small disc in the card's colour, which sets it apart from the icon it
 * overlaps.
 */
function ServerIcon({ icon, dot }: { icon: IconSource; dot: ReactNode }) {
  return (
    <span className="relative h-fit shrink-0">
      <IconTile icon={icon} />
      <span className="-right-1 -bottom-1 absolute grid size-3.5 place-items-center rounded-full bg-card">
        {dot}
      </span>
    </span>
  );
}

/**
 * `count` is passed to the translation as well, by which i18next chooses between singular and
 * plural.
 */
function Tools({ tools }: Pick<McpCheck, "tools">) {
  const { t } = useTranslation("agent");
  return (
    <McpToolChips
      tools={tools}
      emptyText={t("mcp.noTools")}
      countLabel={t("mcp.toolCount", { count: tools.length })}
    />
  );
}
