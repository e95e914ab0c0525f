/*
 * Takes the first prompt, creates the conversation for it, sends it and opens the page. A prompt
 * goes through send, which checks the model, then sendToAgent, which checks the agent and the
 * project, then the folder trust hook, and last start, which talks to the service. The options
 * shown come from what the agent offers together with the user's choices; the chosen model goes
 * along with the creation, the other changes with the first message. The draft is taken out of its
 * store before the service is called, so whatever fails afterwards has to give it back.
 */
import { useNavigate, useRouter } from "@tanstack/react-router";
import { Bot } from "lucide-react";
import { type RefObject, useEffect, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { useCreateConversation } from "#agent/queries/conversation-changes.ts";
import { sendConversationMessage, useSendContext } from "#agent/queries/send-message.ts";
import { useDraftStore } from "#agent/stores/draft-store.ts";
import { AgentOptionMenus } from "#agent/view/composer/agent-option-menus.tsx";
import { ComposerFooterSlots } from "#agent/view/composer/composer-footer-slots.tsx";
import { ConversationInput, type ConversationInputHandle } from "#agent/view/composer/conversation-input.tsx";
import { ToolbarMenuButton } from "#agent/view/composer/toolbar-menu-button.tsx";
import { useTellRefusal } from "#agent/view/composer/use-tell-refusal.ts";
import { useTellStaleModel } from "#agent/view/composer/use-tell-stale-model.ts";
import { useFolderTrust } from "#agent/view/projects/use-folder-trust.ts";
import { WorkspacePicker } from "#agent/view/projects/workspace-picker.tsx";
import { useOnConversationCreatedHooks } from "#plugin-ui/look-ups.ts";
import { type AgentListItem, NO_PROJECT_ID } from "#service-api/conversations.ts";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import {
  usableAgents,
  useActivateAgent,
  useAgentSessionInfo,
  useAgents,
} from "#service-client/queries/agents.ts";
import { useEffectiveModels } from "#service-client/queries/models.ts";
import { useWorkspaceList } from "#service-client/queries/workspaces.ts";
import { deriveConversationName } from "#transcript/conversation-name.ts";
import { askToConfirm } from "#ui/alert-dialog.tsx";
import { Menu, MenuItem, MenuLabel } from "#ui/menu.tsx";
import { toast } from "#ui/toast.tsx";
import { AddProviderDialog } from "../settings/models/add-provider-dialog.tsx";
import { useAppStateStore } from "../stores/app-state.ts";
import { useChosenOptions } from "./chosen-options.ts";
import { lacksModel, SetupNotice } from "./setup-notice.tsx";

interface NewConversationComposerProps {
  /** For others who put something into the prompt. */
  inputRef?: RefObject<ConversationInputHandle | null>;
  autoFocus?: boolean;
  placeholder: string;
  selectedWorkspaceId: string;
  onSelectWorkspace(id: string): void;
  /** Under which the unsent prompt is kept, so that it survives a look at another page. */
  draftId?: string;
  /** What the conversation is made with beside the usual. */
  extra?: Record<string, unknown>;
}

/** Writes the first prompt of a conversation that doesn't exist yet, and opens it. */
export function NewConversationComposer({
  inputRef,
  autoFocus,
  placeholder,
  selectedWorkspaceId,
  onSelectWorkspace,
  draftId = "new",
  extra,
}: NewConversationComposerProps) {
  const { t } = useTranslation("web");
  const navigate = useNavigate();
  const ownInput = useRef<ConversationInputHandle>(null);
  // The home page passes composerOnScreen here, which lets other parts of the app reach this
  // field; without a ref from outside, the own one serves.
  const input = inputRef ?? ownInput;
  // The field's handle doesn't tell it: another page's field may have taken it over.
  const isShown = useRef(false);
  // Set in the effect and not just as the initial value: Strict Mode runs the cleanup and then the
  // effect once more, and the ref would otherwise stay false.
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  const [error, setError] = useState<string>();
  const [isAddingModel, setIsAddingModel] = useState(false);
  const { agents, agent, selectAgent, isLoading, isUnreachable } = useActiveAgent();
  const models = useEffectiveModels();
  const { data: workspaces = [] } = useWorkspaceList();
  const hasProject = selectedWorkspaceId !== NO_PROJECT_ID;
  // Also undefined while the list is loading or when the selected id isn't in it, though
  // hasProject is true then. The comparison of the two below tells this from a deliberate choice
  // of no project, and sendToAgent refuses to send in that state.
  const project = workspaces.find((workspace) => workspace.id === selectedWorkspaceId);
  // Asking the agent makes it ready, so that it answers at once when the prompt is written.
  const {
    data: offer,
    isFetching: isAskingAgent,
    refetch: prepareAgent,
  } = useAgentSessionInfo(agent && agentKey(agent), project?.path, hasProject === Boolean(project));
  // An agent without models is asked again once there are some. Until it answers, its old word would be wrong.
  const offered = offer?.configOptions.filter(({ options }) => options.length > 0 || !isAskingAgent);
  const { options, choose, changes, staleModel } = useChosenOptions(agent, offered);
  const { mutateAsync: createConversation, isPending } = useCreateConversation();
  const sendContext = useSendContext();
  const tellPlugins = useOnConversationCreatedHooks();
  const tellRefusal = useTellRefusal();
  const tellStaleModel = useTellStaleModel();
  const sendInto = useFolderTrust(project?.path);
  const expandProject = useAppStateStore((state) => state.expandProject);

  // "New" leads here even from here.
  const router = useRouter();
  // pathChanged is false when a navigation ended on the path it began on, and the prompt takes the
  // focus just then. The effect returns the unsubscribe function as its cleanup.
  useEffect(
    () => router.subscribe("onResolved", ({ pathChanged }) => pathChanged || input.current?.focus()),
    [router, input],
  );

  // A stale model stops the prompt first. If the models couldn't be loaded, the prompt is sent all
  // the same, since nothing shows that one is lacking; only a known lack leads to another look.
  function send(text: string) {
    if (staleModel) tellStaleModel(staleModel);
    else if (!models.isSuccess || !lacksModel(agent, models.state)) sendToAgent(text);
    else void lookForModelAgain(text);
  }

  /** The user may just have written one into the settings file. */
  async function lookForModelAgain(text: string) {
    // Goes by the result of the refetch, because models still holds the state of the render in
    // which the prompt was sent.
    const { data } = await models.refetch();
    if (data && !lacksModel(agent, data)) return sendToAgent(text);
    const wantsToAdd = await askToConfirm({
      title: t("modelRequired.title"),
      description: t("modelRequired.description"),
      confirmLabel: t("agent:model.add"),
      cancelLabel: t("modelRequired.cancel"),
    });
    // Adding a model doesn't send the prompt; the user does that again afterwards.
    if (wantsToAdd) setIsAddingModel(true);
  }

  function sendToAgent(text: string) {
    // A missing agent is told below the field, a missing project in a toast.
    if (!agent) return setError(t("errors.noAgent"));
    if (hasProject && !project) return void toast.error(t("errors.noWorkspace"));
    setError(undefined);
    // Start runs when sendInto calls back, and gets the agent that was checked above, so it
    // needn't check again.
    sendInto(() => void start(text, agent, project));
  }

  async function start(text: string, agent: AgentListItem, project?: { id: string; path: string }) {
    const { takeDraft, giveBack } = useDraftStore.getState();
    // From here on the draft is held by this call alone. If the creation fails, it goes back under
    // draftId; if an upload fails later, it goes to the new conversation's id, where the user is
    // by then.
    const draft = takeDraft(draftId);
    try {
      // Without a project, cwd is empty, workspaceId is undefined and noProject is added last, so
      // that it wins over the caller's extra. A text that yields no name gets the agent's.
      const { id } = await createConversation({
        backend: agentKey(agent),
        cwd: project?.path ?? "",
        workspaceId: project?.id,
        mcpServers: [],
        name: deriveConversationName(text) || agent.name,
        model: changes.model && { id: changes.model.configId, use_model: changes.model.value },
        extra: { ...extra, ...(!project && { noProject: true }) },
      });
      if (project) expandProject(project.id);
      // Not awaited, so that the conversation's page opens while the prompt is still on its way.
      // The catch below doesn't see a failure of this call; uploads and refused options report
      // through their callbacks.
      void sendConversationMessage(sendContext, id, {
        prompt: [{ type: "text", text }],
        pendingUploads: draft.files.map(({ file }) => file),
        onUploadFailed: () => giveBack(id, draft),
        applyConfigs: changes.others,
        onOptionRefused: tellRefusal,
      });
      tellPlugins(id);
      // Whoever has gone elsewhere meanwhile is left there.
      if (isShown.current)
        await navigate({ to: "/conversation/$conversationId", params: { conversationId: id } });
    } catch {
      // The message below the field would be lost once this page has gone, so a toast takes its
      // place.
      if (isShown.current) setError(t("errors.createFailed"));
      else toast.error(t("errors.createFailed"));
      giveBack(draftId, draft);
    }
  }

  return (
    <>
      <ConversationInput
        ref={input}
        autoFocus={autoFocus}
        placeholder={placeholder}
        draftId={draftId}
        onOpenPlugins={() => void navigate({ to: "/plugins" })}
        // An agent that nobody needs for a while is ended again.
        onBegin={() => agent && void prepareAgent({ cancelRefetch: false })}
        slashCommands={offer?.slashCommands}
        disabled={isPending}
        canSend={!isLoading && !models.isLoading}
        editorClassName="min-h-[92px] text-lg leading-6"
        onSend={send}
        rightTools={
          <>
            {agents.length > 1 && <AgentMenu agents={agents} current={agent} onSelectAgent={selectAgent} />}
            <AgentOptionMenus
              options={options}
              onChange={choose}
              onConfigureModel={() => void navigate({ to: "/setting/model" })}
            />
          </>
        }
        footerTools={
          <>
            <WorkspacePicker currentWorkspaceId={selectedWorkspaceId} onSelectWorkspace={onSelectWorkspace} />
            <ComposerFooterSlots />
          </>
        }
      />
      {error && (
        <p role="alert" className="mt-3 px-4 text-destructive">
          {error}
        </p>
      )}
      <SetupNotice
        serviceUnreachable={isUnreachable}
        agent={agent}
        hasAgent={isLoading || agent !== undefined}
        onAddModel={() => setIsAddingModel(true)}
      />
      <AddProviderDialog
        open={isAddingModel}
        onOpenChange={setIsAddingModel}
        // Back to the prompt, which has waited here.
        finalFocus={() => {
          input.current?.focus();
          return false;
        }}
      />
    </>
  );
}

const RETRY_MS = 3000;

/**
 * Gives the usable agents and the active one, both worked out from the agents query, and keeps
 * asking while that query has never had an answer.
 */
function useActiveAgent() {
  const { data = [], isLoading, isLoadingError: isError, refetch } = useAgents();
  const { mutate: activateAgent } = useActivateAgent();
  const { agents, agent } = usableAgents(data);
  // The host starts a service that has ended again; whoever waits here sees it come back.
  useEffect(() => {
    // isLoadingError stays false when a refetch fails with a list at hand, so the service counts
    // as unreachable only if no list ever came. The first new attempt follows after 3 seconds, as
    // setInterval waits before its first call, and the cleanup ends the timer once the error is
    // gone.
    if (!isError) return;
    const timer = setInterval(refetch, RETRY_MS);
    return () => clearInterval(timer);
  }, [isError, refetch]);
  // Nothing is set here: the choice shows once the agents query reports it, and a refusal becomes
  // a toast.
  const selectAgent = (id: string) =>
    activateAgent(id, { onError: (error) => toast.error(getErrorMessage(error)) });
  return { agents, agent, selectAgent, isLoading, isUnreachable: isError };
}

/**
 * The name under which the agent is asked for its offer and the conversation is created; both must
 * agree. An empty backend falls back too: with the id "a1" and the backend "" the result is "a1".
 * Activating an agent goes by its id instead.
 */
function agentKey(agent: AgentListItem): string {
  return agent.backend || agent.id;
}

function AgentMenu({
  agents,
  current,
  onSelectAgent,
}: {
  agents: AgentListItem[];
  /**
   * Has to be an element of agents, since the check mark compares the objects and not their ids.
   */
  current?: AgentListItem;
  onSelectAgent(id: string): void;
}) {
  const { t } = useTranslation("agent");
  return (
    <Menu
      side="top"
      align="end"
      trigger={<ToolbarMenuButton icon={Bot} title={t("chat.agentModeLabel")} value={current?.name ?? ""} />}
    >
      <MenuLabel>{t("chat.agentModeLabel")}</MenuLabel>
      {agents.map((agent) => (
        <MenuItem key={agent.id} checked={agent === current} onSelect={() => onSelectAgent(agent.id)}>
          {agent.name}
        </MenuItem>
      ))}
    </Menu>
  );
}
