/*
 * Draws the agents screen of the active space: the list on one side, and the header, banner and
 * body of the selected agent on the other. The parts share one workspace object, read its stores
 * with `useStore` and call its methods, so a click changes a store and the parts that read it draw
 * themselves again. The workspace follows the daemon only while the screen is mounted. While an
 * agent is being made, the form takes the place of both header and body.
 */
import { useStore } from '@nanostores/react';
import { Bot, Plus, X } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { Button } from '../design/button';
import { KeptState } from '../design/collapsible/kept_state';
import { EmptyState } from '../design/empty_state';
import { DaemonWait } from '../navigation/daemon_wait';
import { MessageQuoteScopeProvider } from '../resources/view_contexts';
import { ProjectResourceScopeProvider } from '../rich_content/project_resource_scope';
import { agentUnreadStore } from '../stores/agent_unread_store';
import { keepSameItems } from '../stores/share_unchanged';
import { workspaceStore } from '../stores/workspace_store';
import { AgentHeaderPanel } from './agent_header_panel';
import { getAgentsTexts, useAgentsTexts } from './agents_texts';
import { type AgentsWorkspace, openAgentsWorkspace } from './agents_workspace';
import { CreateAgentCard } from './create_agent_card';
import {
  assignAgentToGroup,
  createAgentGroup,
  deleteAgentGroup,
  dropAgentOnAgent,
  moveAgent,
  moveAgentGroup,
  renameAgentGroup,
} from './grouping/agent_grouping';
import { type AgentListEntry, appointmentsOf, listAgentEntries } from './list/agent_entries';
import { AgentListPanel } from './list/agent_list_panel';
import { AgentMemoryPanel } from './memory/agent_memory_panel';
import { listAgentModelOptions } from './profile/agent_model_options';
import { agentModels } from './profile/agent_models';
import { AgentSessionsPanel } from './sessions/agent_sessions_panel';
import { useRunning } from './sessions/use_running';
import { AgentSettingsPanel } from './settings/agent_settings_panel';
import './agents.css';

/** The agents of the space, their conversations, memory and settings. */
export default function AgentsPage() {
  const texts = useAgentsTexts();
  const spaceId = useStore(workspaceStore.state).activeSpaceId;
  if (!spaceId) return <Problem text={texts.noSpace} />;
  // The key mounts a new screen for another space. Without it, the state below would hold on to
  // the workspace of the first one.
  return <AgentsScreen key={spaceId} spaceId={spaceId} />;
}

const Problem = ({ text }: { text: string }) => (
  <p className="agents-problem" role="alert">
    {text}
  </p>
);

/**
 * Takes the space as a prop and doesn't read the store for it, so it can also be mounted on its
 * own.
 */
export function AgentsScreen({ spaceId }: { spaceId: string }) {
  // The initializer runs once per mount. Coming back to the same space gets the workspace that was
  // kept, with its selection and conversations.
  const [workspace] = useState(() => openAgentsWorkspace(spaceId));
  // `connect` answers the function that ends the following, which React runs as the cleanup on
  // unmount.
  useEffect(() => workspace.connect(), [workspace]);
  const selectedId = useStore(workspace.selection.agentId);
  const isCreating = useStore(workspace.isCreating);
  // A new object at each render would make every consumer of the context draw again, so it changes
  // only with the agent or the space.
  const resourceScope = useMemo(() => ({ projectId: selectedId, spaceId }), [selectedId, spaceId]);
  // The outer arrow is for `useMemo`, the inner one is the context value: a getter whose identity
  // lasts as long as the workspace.
  const getQuoteScope = useMemo(() => () => workspace.composing, [workspace]);
  return (
    <ProjectResourceScopeProvider value={resourceScope}>
      <MessageQuoteScopeProvider value={getQuoteScope}>
        <div className="agents-page">
          <List workspace={workspace} />
          <div className="agent-workspace">
            {/* The settings of another agent below the form would look like those of the new one. */}
            {!isCreating && <Header workspace={workspace} agentId={selectedId} />}
            <BannerLine workspace={workspace} />
            <KeptState value={workspace.keptState}>
              {isCreating ? (
                <CreateAgentCard workspace={workspace} />
              ) : (
                <Body workspace={workspace} agentId={selectedId} />
              )}
            </KeptState>
          </div>
        </div>
      </MessageQuoteScopeProvider>
    </ProjectResourceScopeProvider>
  );
}

/**
 * An empty `agentId` means that no agent is selected; both parts have a case for it.
 */
interface PartProps {
  workspace: AgentsWorkspace;
  agentId: string;
}

/** The list's actions. They stay the same, so that no row is drawn anew because of them. */
function createListActions({ grouping, isCreating, profiles, selectAgent }: AgentsWorkspace) {
  // Asked at the moment of each action, since the actions outlive many changes of the profiles.
  const agentIds = () => [...profiles.profiles.get().keys()];
  return {
    onSelect: selectAgent,
    // A toggle: pressing it again while the form is open closes the form.
    onCreate: () => isCreating.set(!isCreating.get()),
    // The name gets the number of groups plus one, so with two groups it is `groupName(3)`. The id
    // is read back from the store after the change, as that of the last group.
    onCreateGroup() {
      const nameOf = getAgentsTexts().groupName;
      grouping.change((current) => createAgentGroup(current, nameOf(current.groups.length + 1)));
      return grouping.grouping.get().groups.at(-1)?.id;
    },
    onRenameGroup: (groupId: string, name: string) =>
      grouping.change((current) => renameAgentGroup(current, groupId, name)),
    onDeleteGroup: (groupId: string) =>
      grouping.change((current) => deleteAgentGroup(current, agentIds(), groupId)),
    onMoveGroup: (groupId: string, distance: -1 | 1) =>
      grouping.change((current) => moveAgentGroup(current, groupId, distance)),
    onAssignAgent: (agentId: string, groupId: string | null) =>
      grouping.change((current) => assignAgentToGroup(current, agentIds(), agentId, groupId)),
    onMoveAgent: (agentId: string, distance: -1 | 1) =>
      grouping.change((current) => moveAgent(current, agentIds(), agentId, distance)),
    onReorderAgent: (agentId: string, targetId: string) =>
      grouping.change((current) => dropAgentOnAgent(current, agentIds(), agentId, targetId)),
  };
}

function List({ workspace }: { workspace: AgentsWorkspace }) {
  // The initializer keeps one set of actions for the life of the list, which fits because the
  // screen never swaps its workspace.
  const [actions] = useState(() => createListActions(workspace));
  const profiles = useStore(workspace.profiles.profiles);
  const teams = useStore(workspace.profiles.teams);
  const grouping = useStore(workspace.grouping.grouping);
  // While a new one is being made, none of them is open.
  const openId = useStore(workspace.selection.agentId);
  const selectedId = useStore(workspace.isCreating) ? '' : openId;
  // Only subscribes; the value is dropped. Without it, a change of the unread marks alone would
  // not draw the list again.
  useStore(agentUnreadStore.unread);
  const isUnread = agentUnreadStore.agentUnread;
  const known = useRef<readonly AgentListEntry[]>([]);
  // The ref carries the entries of the last render into this one, so that they can be compared
  // with the fresh list and unchanged rows can keep their objects.
  known.current = keepSameItems(
    known.current,
    listAgentEntries({ profiles, grouping, teams, selectedId, isUnread }),
  );
  // `isLoaded` calls a hook inside the markup, so no early return may be put before this.
  return (
    <AgentListPanel
      {...actions}
      agents={known.current}
      groups={grouping.groups}
      isLoaded={useStore(workspace.profiles.isLoaded)}
      selectedId={selectedId}
      spaceId={workspace.spaceId}
    />
  );
}

function Header({ workspace, agentId }: PartProps) {
  const texts = useAgentsTexts();
  const agent = useStore(workspace.profiles.profiles).get(agentId);
  const teams = useStore(workspace.profiles.teams);
  const models = useStore(agentModels);
  const tab = useStore(workspace.selection.tab);
  const running = useRunning(workspace);
  // Stays empty until the teams are known. The idle status is then left out as well, so the header
  // doesn't call an agent idle too early.
  const appointments = teams && appointmentsOf(agentId, teams);
  const model = agent?.model ?? '';
  // Finds nothing for a model that isn't among the options, and the label is then undefined. An
  // agent without a model gets the default label instead.
  const option = listAgentModelOptions(models, model, texts).find(({ id }) => id === model);
  // Must stay below the hooks. Screen readers still get a heading when there is no agent to show.
  if (!agent) return <h1 className="sr-only">{texts.agents}</h1>;
  const idleStatus = appointments && (appointments.length > 0 ? texts.appointed : texts.idle);
  const busyStatus = running && (running.lane === 'user' ? texts.talking : texts.reflecting);
  // The running turn may belong to another agent: with Ana open while Iris talks, Ana keeps her
  // idle status.
  return (
    <AgentHeaderPanel
      agent={agent}
      spaceId={workspace.spaceId}
      status={running?.agentId === agentId && busyStatus ? busyStatus : idleStatus}
      modelLabel={model ? option?.label : texts.defaultModel}
      appointments={appointments}
      activeTab={tab}
      onTabChange={workspace.selection.setTab}
    />
  );
}

function BannerLine({ workspace }: { workspace: AgentsWorkspace }) {
  const texts = useAgentsTexts();
  const banner = useStore(workspace.banner.banner);
  if (!banner) return null;
  // An `alert` is read out at once, while a `status` waits until the screen reader is free.
  return (
    <div
      className="agents-banner"
      data-kind={banner.kind}
      role={banner.kind === 'error' ? 'alert' : 'status'}
    >
      {banner.text}
      {banner.action && (
        <Button variant="outline" size="xs" testid="agents-banner-action" onClick={banner.action.run}>
          {banner.action.label}
        </Button>
      )}
      <Button variant="ghost" size="icon-xs" aria-label={texts.dismiss} onClick={workspace.banner.clear}>
        <X aria-hidden />
      </Button>
    </div>
  );
}

/**
 * The order of the checks matters, as several can hold at the same time and the first one wins.
 */
function Body({ workspace, agentId }: PartProps) {
  const texts = useAgentsTexts();
  const isLoaded = useStore(workspace.profiles.isLoaded);
  const error = useStore(workspace.profiles.error);
  const isNotFound = useStore(workspace.notFound);
  const tab = useStore(workspace.selection.tab);
  const running = useRunning(workspace);
  if (error) return <Problem text={error} />;
  // An address with an unknown agent also empties the selection, so this has to come before the
  // check for no agent, which would invite the user to create one.
  if (isNotFound) return <Problem text={texts.agentNotFound} />;
  // Before the agents are loaded, an empty selection doesn't yet mean that there are none.
  if (!isLoaded) return <DaemonWait>{texts.loadingAgents}</DaemonWait>;
  if (!agentId) {
    return (
      <EmptyState testid="agents-empty" icon={Bot} heading={texts.nobody} hint={texts.createHint}>
        <Button size="sm" onClick={() => workspace.isCreating.set(true)}>
          <Plus aria-hidden />
          {texts.newAgent}
        </Button>
      </EmptyState>
    );
  }
  // Whatever is neither sessions nor settings falls through to the memory.
  if (tab === 'sessions') return <AgentSessionsPanel workspace={workspace} agentId={agentId} />;
  if (tab === 'settings') return <AgentSettingsPanel workspace={workspace} agentId={agentId} />;
  // The key gives each agent a fresh panel, so no local state passes from one to the next.
  // `isOrganizing` is true for a running turn of any agent, because the screen runs one at a time.
  // `staysOnMemory` keeps the reflection from switching to the sessions tab.
  return (
    <AgentMemoryPanel
      key={agentId}
      agentId={agentId}
      spaceId={workspace.spaceId}
      isOrganizing={running !== null}
      onOrganize={() => workspace.runAgentReflection({ staysOnMemory: true })}
    />
  );
}
