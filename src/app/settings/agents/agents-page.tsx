/*
 * Lists the built-in agents and the user's own in two sections, and lets the user switch the
 * active one and add, change or remove custom ones. One editor state serves both adding and
 * changing. Writes go through useAgentMutations inside orSayWhy, whose result tells save whether
 * the editor may close. The rows are drawn from the query's data, without a local copy.
 */
import { Navigate } from "@tanstack/react-router";
import { Bot, Plus } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import type { AgentConfig, AgentConfigInput } from "#service-api/conversations.ts";
import { useAppConfig } from "#service-client/app-config.tsx";
import { useAgentConfigs, useAgentMutations } from "#service-client/queries/agents.ts";
import { askToConfirm } from "#ui/alert-dialog.tsx";
import { Badge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import { Card, ClickableCard, IconTile } from "#ui/card.tsx";
import { Switch } from "#ui/switch.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { EmptyList } from "../../empty-list.tsx";
import { CountedSection } from "../counted-section.tsx";
import { orSayWhy } from "../or-say-why.ts";
import { SettingsPage } from "../settings-page.tsx";
import { AgentEditorDialog } from "./agent-editor-dialog.tsx";
import { AnthropicModelPicker } from "./anthropic-model-picker.tsx";

/** The one agent that works by the choice of models made for Anthropic's own. */
const CLAUDE_CODE = "claude-code";

/**
 * Checked here too, because the address can be entered without the navigation. replace keeps the
 * refused address out of the history, so that going back does not land on it and get sent away
 * again.
 */
export function SettingAgentsPage() {
  return useAppConfig().showAgentSetting ? <AgentsPage /> : <Navigate to="/setting/general" replace />;
}

/** Who answers new conversations, and what agents of the user's own are started with. */
function AgentsPage() {
  const { t } = useTranslation("agent");
  const query = useAgentConfigs();
  const { data: agents = [] } = query;
  const { createAgent, updateAgent, deleteAgent } = useAgentMutations();
  // While the dialog fades out it still shows whom it was about.
  const [editor, setEditor] = useState<{ open: boolean; editing?: AgentConfig }>({ open: false });
  // Takes editing from the newest state, since save calls this after waiting for the service.
  const closeEditor = () => setEditor(({ editing }) => ({ open: false, editing }));
  const builtIn = agents.filter((agent) => agent.agent_source === "builtin");
  // Whatever is not marked "builtin" lands here, even an agent without a source, so none falls out
  // of both lists.
  const custom = agents.filter((agent) => agent.agent_source !== "builtin");

  // The add button opens the editor without editing, which leads to createAgent; a clicked card
  // puts its agent there, which leads to updateAgent with that id. If the call fails, the editor
  // stays open.
  async function save(input: AgentConfigInput) {
    const { editing } = editor;
    if (await orSayWhy(() => (editing ? updateAgent(editing.id, input) : createAgent(input)))) closeEditor();
  }

  // The editor closes before the question appears and stays closed even if the user declines. The
  // id comes in as an argument, so the deletion does not depend on the editor's state.
  async function remove(id: string) {
    closeEditor();
    const confirmed = await askToConfirm({
      title: t("agents.deleteTitle"),
      description: t("agents.deleteBody"),
      confirmLabel: t("agents.delete"),
      cancelLabel: t("agents.cancel"),
      destructive: true,
    });
    if (confirmed) await orSayWhy(() => deleteAgent(id));
  }

  // Built-in agents stand in plain cards, and only custom ones open the editor on a click. The
  // model picker hangs below the one row whose id is CLAUDE_CODE. EmptyList also gets the query,
  // because agents is an empty list as well while nothing has been loaded.
  return (
    <SettingsPage
      title={t("agents.title")}
      actions={
        <Button variant="primary" icon={Plus} onClick={() => setEditor({ open: true })}>
          {t("agents.add")}
        </Button>
      }
    >
      <CountedSection title={t("agents.builtinSection")} count={builtIn.length}>
        {builtIn.map((agent) => (
          <Card key={agent.id}>
            <AgentRow agent={agent} badge={<Badge>{t("agents.builtinBadge")}</Badge>} />
            {agent.id === CLAUDE_CODE && <AnthropicModelPicker />}
          </Card>
        ))}
      </CountedSection>
      <CountedSection
        title={t("agents.customSection")}
        count={custom.length}
        description={t("agents.customDesc")}
      >
        {custom.length === 0 && <EmptyList query={query} icon={Bot} title={t("agents.empty")} />}
        {custom.map((agent) => (
          <ClickableCard
            key={agent.id}
            label={agent.name}
            onClick={() => setEditor({ open: true, editing: agent })}
            className="p-0"
          >
            <AgentRow agent={agent} />
          </ClickableCard>
        ))}
      </CountedSection>
      <AgentEditorDialog
        open={editor.open}
        editing={editor.editing}
        onOpenChange={(open) => !open && closeEditor()}
        onSubmit={save}
        onRequestDelete={remove}
      />
    </SettingsPage>
  );
}

function AgentRow({ agent, badge }: { agent: AgentConfig; badge?: ReactNode }) {
  const { setActiveAgent } = useAgentMutations();
  // Without the default, spreading absent args would throw. "opencode" with ["acp"] reads
  // "opencode acp", and an agent with neither command nor args gets an empty line.
  const { id, name, command = "", args = [], active } = agent;
  return (
    <div className="flex items-center gap-3 px-4 py-3">
      <IconTile icon={Bot} />
      <div className="flex min-w-0 flex-1 flex-col">
        <span className="flex min-w-0 items-center gap-2">
          <TruncatedText className="font-medium">{name}</TruncatedText>
          {badge}
        </span>
        <TruncatedText className="font-mono text-muted-foreground text-xs">
          {[command, ...args].join(" ").trim()}
        </TruncatedText>
      </div>
      {/* Somebody has to answer, so an agent is switched off only by switching on another. */}
      <Switch
        aria-label={name}
        checked={active}
        onCheckedChange={(on) => on && void orSayWhy(() => setActiveAgent(id))}
      />
    </div>
  );
}
