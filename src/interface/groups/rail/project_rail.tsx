/*
 * Lays out a group's conversation tab: a resizable rail with goals, jobs, connectors and members,
 * and beside it a card for what was chosen. One controller per mounted team holds the rail's
 * state, and the parts subscribe to it and call it. The chosen conversation belongs to the page
 * instead: the controller asks for another through callbacks and is told when it has changed. A
 * chosen job or connector takes precedence over the conversation in the card. Editors and the
 * remove dialog follow the same controller.
 */
import { useStore } from '@nanostores/react';
import { MessagesSquare } from 'lucide-react';
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { Team } from '../../../shared/api/team_records';
import * as teamOperations from '../../data/team_operations';
import { LoadingLine } from '../../design/loading_line';
import { mergeClasses } from '../../design/merge_classes';
import { UnreadIndicator } from '../../design/unread_indicator';
import { activeRoute } from '../../navigation/active_route';
import { usePanelWidth } from '../../navigation/panels/panel_hooks';
import { PanelResizer } from '../../navigation/panels/panel_resizer';
import { pushAssistantMessageSink } from '../../rich_content/entities/assistant_message_sinks';
import { previewSlot } from '../../rich_content/entities/preview_host';
import { ProjectResourceScopeProvider } from '../../rich_content/project_resource_scope';
import { textSubmission } from '../../session_chat/messages/outgoing_message';
import { followPageAnswers } from '../../session_chat/page_answers';
import { projectUnreadStore } from '../../stores/project_unread_store';
import { rendererCatalog, resolveRenderer } from '../../stores/renderer_catalog';
import { useShownStore } from '../../stores/use_shown_store';
import { groupLiveStore } from '../../team_store/group_live_store';
import { leadOf, PRINCIPAL } from '../../team_store/group_state';
import { sessionLists } from '../../team_store/session_lists';
import { useOwner } from '../../team_store/use_owner';
import { useMessages } from '../../texts/message_formatter';
import { ConnectorActivityPanel } from '../activity/connector_activity_panel';
import { ScheduleActivityPanel } from '../activity/schedule_activity_panel';
import { ConnectorEditor } from '../connectors/connector_editor';
import { MemberChatPanel } from '../conversation/member_chat';
import { AgentSessionWorkspace } from '../conversation/member_session';
import type { Experts } from '../member_names';
import { ScheduleEditor } from '../schedules/schedule_editor';
import type { GroupConversation } from '../work_view';
import { GoalList } from './goal_list';
import { MemberSection, useMemberFaces } from './member_section';
import { conversationKeyOf, createRailController, type RailController } from './rail_controller';
import { RailFooter } from './rail_footer';
import { RailRow, RailSection } from './rail_row';
import { stripNameFromTitle } from './rail_sessions';
import { useRailTexts } from './rail_texts';
import { RemoveDialog } from './remove_dialog';
import { ResourceSection } from './resource_section';

/** The body of the conversation tab: the rail, and beside it the conversation that is chosen there. */
export interface ProjectRailProps {
  team: Team;
  experts: Experts;
  spaceId: string | null;
  conversation: GroupConversation;
  railOpen: boolean;
  onSetRailOpen(isOpen: boolean): void;
  onSelectConversation(conversation: GroupConversation): void;
  /** The rail knows better what to show than the page did; the user has asked for nothing. */
  onCorrectConversation(conversation: GroupConversation): void;
  onOpenMembers(): void;
  onOpenKnowledgeDoc(docId: string): void;
}

const PANEL_ID = 'work-conversation-rail';
/**
 * Given both to the width hook and to the resizer as the default, so the two have to stay the
 * same.
 */
const PANEL_WIDTH = 244;

interface PartProps extends ProjectRailProps {
  controller: RailController;
}

/** While the work screen shows, texts for the assistant go to whom the user talks with. */
function useMessageSink({ conversation, team }: ProjectRailProps): void {
  const isOnWork = useStore(activeRoute.currentId) === 'work';
  // With a session on show, or the lead's chat, the texts go to the lead; only a member's own chat
  // directs them to that member.
  const ownerKey = conversation.type === 'agent' ? conversation.memberId : PRINCIPAL;
  useEffect(() => {
    // The sinks exist only while this screen is the active route. Leaving it runs the cleanup, so
    // texts no longer end up in this group.
    if (!isOnWork) return;
    const send = (text: string) => {
      const turns = groupLiveStore.talkTo(team.id, ownerKey);
      // Whether a turn runs is read at the moment of sending. During a turn the text waits in the
      // queue, otherwise it goes out at once.
      return (turns.isTurnRunning.get() ? turns.queue : turns.send)(textSubmission(text));
    };
    // Asked anew on each call. The active session can change while the effect stays in place, and
    // an id captured here would then be out of date.
    const getSessionId = () => groupLiveStore.activeSessionIdFor(ownerKey) ?? '';
    const removals = [
      pushAssistantMessageSink(
        async ({ text }) => void (await send(text)),
        () => [`${team.id}/${ownerKey}/${getSessionId()}`, team.id],
      ),
      followPageAnswers({
        // The lead's composer hears those of its own.
        hasSession: (sessionId) => ownerKey !== PRINCIPAL && sessionId === getSessionId(),
        isShown: () => false,
        onAnswer: (text) => void send(text),
      }),
    ];
    // Both registrations are taken back before the effect runs for another member or team.
    // Otherwise the former one would go on receiving texts.
    return () => {
      for (const remove of removals) remove();
    };
  }, [isOnWork, ownerKey, team.id]);
}

/** The group's goals, drawn by a plugin. */
function Goals({ controller, team, spaceId, conversation }: PartProps) {
  const t = useMessages();
  const { filter } = useStore(controller.state);
  const Preview = useStore(previewSlot);
  // Plugins are given the session on show. In the lead's chat and in a member's chat it is the
  // lead's active one, and the field is left out when there is none.
  const sessionId =
    conversation.type === 'session'
      ? conversation.session.sessionId
      : groupLiveStore.activeSessionIdFor(PRINCIPAL);
  // Memoised so that the plugin gets the same object until one of the ids changes. Absent ids are
  // omitted instead of being passed as null.
  const target = useMemo(
    () => ({
      entityType: 'goal',
      scopeId: team.id,
      teamId: team.id,
      projectId: team.id,
      ...(spaceId && { spaceId }),
      ...(sessionId && { sessionId }),
    }),
    [team.id, spaceId, sessionId],
  );
  // The value isn't needed, only the subscription: when the catalog changes, the component renders
  // again and resolveRenderer below is asked anew.
  useStore(rendererCatalog);
  // Takes both a mounted preview host and a renderer for this target. If either is missing, the
  // section disappears, or falls back to the plain list when the filter is set to goals.
  const isShowable = Preview !== null && resolveRenderer(target, 'sidebar') !== null;
  // Asked for by themselves, they show also without a plugin.
  if (!isShowable && filter !== 'goal') return null;
  return (
    <RailSection label={t('work.goals.title')} testid="team-goals-section">
      <div data-testid="team-goals-list">
        {isShowable ? <Preview placement="sidebar" target={target} /> : <GoalList team={team} />}
      </div>
    </RailSection>
  );
}

function SideRail(props: PartProps) {
  const { controller, conversation, onSetRailOpen, onOpenMembers } = props;
  const texts = useRailTexts();
  // The width may be cut by the max-width below: in a container of 500px, 100cqi-340px gives
  // 160px, which wins over 244. At 600px the limit is 260px and the 244 fit.
  const width = usePanelWidth(PANEL_ID, PANEL_WIDTH);
  // While the edge is dragged, the width transition is switched off, since it would make the rail
  // lag behind the pointer.
  const [isResizing, setResizing] = useState(false);
  const leadSessionId = useOwner(groupLiveStore.paginationByOwner, PRINCIPAL)?.sessionId ?? '';
  const unreadSessions = useStore(projectUnreadStore.unreadSessions);
  const { filter, resource } = useStore(controller.state);
  // Which sessions stand below them depends on both lists, and where the members stand does, too.
  const lists = [useShownStore(controller.schedules), useShownStore(controller.connectors)];
  // A list that failed counts as read. If the jobs are there and the connectors ended in an error,
  // the sections still appear instead of a loading line that stays. An empty list passes too,
  // because an array is truthy.
  const isRead = lists.every(({ value, error }) => value || error);
  // Left undefined while a job or connector is chosen. Otherwise a session row would be
  // highlighted along with the resource that the card shows.
  const shownSession = !resource && conversation.type === 'session' ? conversation.session : undefined;
  // Each section shows under its own filter and under "all". The lead's chat goes with the
  // members.
  const shows = (section: typeof filter) => filter === 'all' || filter === section;
  return (
    <aside
      aria-label={texts.navigation}
      data-testid="project-group-member-rail"
      style={{ width }}
      className={mergeClasses(
        // The conversation beside it stays wide enough to read.
        'relative flex min-h-none max-w-[max(160px,100cqi-340px)] shrink-0 flex-col border-border-subtle border-r bg-card @max-[480px]/work-page:hidden',
        !isResizing && 'transition-[width] duration-200',
      )}
    >
      <div className="flex min-h-none flex-1 flex-col gap-panel overflow-y-auto px-item-gap py-card-compact">
        {shows('member') && (
          <RailRow
            testid="owner-chat-item"
            isCurrent={!resource && conversation.type === 'principal'}
            onClick={controller.openDirectChat}
          >
            <MessagesSquare aria-hidden className="size-icon-sm shrink-0" />
            <span className="min-w-none flex-1 truncate font-medium text-foreground">{texts.leadChat}</span>
            <UnreadIndicator size={8} show={leadSessionId in unreadSessions} />
          </RailRow>
        )}
        {shows('goal') && <Goals {...props} />}
        {!isRead && (
          <LoadingLine className="m-0 justify-start px-item-gap py-0 text-xs">{texts.loading}</LoadingLine>
        )}
        {isRead && shows('schedule') && (
          <ResourceSection controller={controller} kind="schedule" shownSessionId={shownSession?.sessionId} />
        )}
        {isRead && shows('connector') && (
          <ResourceSection
            controller={controller}
            kind="connector"
            shownSessionId={shownSession?.sessionId}
          />
        )}
        {isRead && shows('member') && <MemberSection {...props} shownSession={shownSession} />}
      </div>
      <RailFooter controller={controller} onOpenMembers={onOpenMembers} />
      <PanelResizer
        panelId={PANEL_ID}
        side="right"
        defaultWidth={PANEL_WIDTH}
        minWidth={200}
        maxWidth={360}
        onCollapse={() => onSetRailOpen(false)}
        onDraggingChange={setResizing}
      />
    </aside>
  );
}

/** The job, connector or conversation that was chosen in the rail. */
function MainCard({ controller, team, experts, spaceId, conversation }: PartProps) {
  // The order of the branches below is the order of precedence: job, connector, session, then
  // chat. All hooks have to stay above the first return.
  const texts = useRailTexts();
  const { resource } = useStore(controller.state);
  const schedules = useShownStore(controller.schedules).value;
  const connectors = useShownStore(controller.connectors).value;
  const faceOf = useMemberFaces({ experts });

  // Looked up on each render, so the panel follows changes to the list. If the job isn't loaded or
  // has been removed, nothing is found and the card falls through to the conversation.
  const schedule =
    resource?.kind === 'schedule' ? schedules?.find(({ id }) => id === resource.id) : undefined;
  if (resource && schedule) {
    // The key gives each job a panel of its own, so the state of one isn't carried over to the
    // next.
    return (
      <ScheduleActivityPanel
        key={schedule.id}
        schedule={schedule}
        onLoadRuns={() => {
          // The job itself tells when it ran last and will run next.
          void controller.reload('schedule');
          // Only the runs are awaited by the panel. The reload of the job above goes its own way
          // and reaches the panel through the store.
          return teamOperations.listScheduleRuns(team.id, schedule.id);
        }}
        onTrigger={() => controller.triggerSchedule(schedule)}
        onSetEnabled={(enabled) => controller.changeSchedule(schedule, { enabled })}
        onEdit={() => controller.openEditor({ kind: 'schedule', schedule })}
        onRequestRemove={() => controller.requestRemove(resource, schedule.name ?? '')}
        onOpenTrace={controller.openTrace}
      />
    );
  }
  // Handled like the job: an id that isn't in the list leads on to the conversation.
  const connector =
    resource?.kind === 'connector' ? connectors?.find(({ id }) => id === resource.id) : undefined;
  if (resource && connector) {
    return (
      <ConnectorActivityPanel
        key={connector.id}
        connector={connector}
        onLoadEvents={() => teamOperations.listConnectorEvents(team.id, connector.id)}
        onSetIngress={(ingressEnabled) => controller.changeConnector(connector, { ingressEnabled })}
        onOpenSession={() => controller.openConnectorSession(connector.id)}
        onEdit={() => controller.openEditor({ kind: 'connector', connector })}
        onRequestRemove={() => controller.requestRemove(resource, connector.name ?? '')}
        onOpenTrace={controller.openTrace}
      />
    );
  }
  if (conversation.type === 'session') {
    const { session } = conversation;
    // The check for an agent id matters: a session without one would otherwise match the first
    // member that has none either, as undefined equals undefined.
    const member = team.members?.find(({ agentId }) => agentId && agentId === session.agentId);
    const { agentId = '', memberId = '' } = session;
    // Who has left the group keeps the name, below which the sessions can still be read.
    const agentName = faceOf(member ?? { id: memberId, agentId }).name || (member ? '' : agentId);
    // Keyed by session, so going from one session to another mounts a fresh workspace even when
    // both belong to the same member.
    return (
      <AgentSessionWorkspace
        key={session.sessionId}
        team={team}
        spaceId={spaceId}
        session={session}
        agentName={agentName}
        roleTitle={member?.isLead ? texts.lead : stripNameFromTitle(member?.title, agentName)}
        onBackToChannel={controller.openDirectChat}
      />
    );
  }
  // Serves both the lead's chat, with null as the member, and a member's own. A session opened
  // from here is handed on in the form of a trace, with the session id used both as the entry's id
  // and as the trace's.
  return (
    <MemberChatPanel
      team={team}
      spaceId={spaceId}
      memberId={conversation.type === 'agent' ? conversation.memberId : null}
      onInspectLeadSession={controller.openLeadSession}
      onOpenLeadChat={controller.openDirectChat}
      onOpenMember={controller.openMemberMain}
      onOpenSession={({ sessionId, agentId }) =>
        controller.openTrace({ id: sessionId, traceSessionId: sessionId, traceAgentId: agentId })
      }
    />
  );
}

function Editors({ controller, team, spaceId }: PartProps) {
  const { editor } = useStore(controller.state);
  // Empty until the list has been read, so the connector editor gets an array in any case.
  const connectors = useShownStore(controller.connectors).value ?? [];
  // What both editors need. Saving and closing go to the controller, whose state decides which
  // editor is open, so no open flag is kept here.
  const shared = {
    teamId: team.id,
    spaceId,
    onSave: controller.saveFromEditor,
    onClose: controller.closeEditor,
  };
  if (editor?.kind === 'schedule') return <ScheduleEditor {...shared} schedule={editor.schedule} />;
  if (editor?.kind === 'connector') {
    return <ConnectorEditor {...shared} connector={editor.connector} connectors={connectors} />;
  }
  return null;
}

function Rail(props: ProjectRailProps) {
  const { team, spaceId, conversation, railOpen } = props;
  const latest = useRef(props);
  // Refreshed on every render. The controller is created once and would otherwise keep the props
  // of the first render, with an old team, conversation and callbacks.
  latest.current = props;
  // The initialiser runs once per mount and binds the session lists to one team id. This relies on
  // the key in ProjectRail, which mounts a new Rail for another team.
  const [controller] = useState(() =>
    createRailController({
      client: teamOperations,
      sessions: sessionLists.of(team.id),
      // These go through the ref at call time. Passing props.team directly would freeze the first
      // one.
      getTeam: () => latest.current.team,
      getConversation: () => latest.current.conversation,
      showConversation: (next) => latest.current.onSelectConversation(next),
      correctConversation: (next) => latest.current.onCorrectConversation(next),
      activeSessionIdFor: groupLiveStore.activeSessionIdFor,
      // Reads the store without subscribing, so the controller gets the present answer whenever it
      // asks.
      isUnread: (sessionId) => sessionId in projectUnreadStore.unreadSessions.get(),
    }),
  );
  // What open returns is passed to React as the cleanup, so it runs on unmount. The arrow must go
  // on returning it.
  useEffect(() => controller.open(), [controller]);
  useMessageSink(props);

  const conversationKey = conversationKeyOf(conversation);
  // Starts with the key of the first render, so the controller isn't told to follow on mount, only
  // when the conversation changes later.
  const shownKey = useRef(conversationKey);
  // A layout effect runs before the browser paints, so the controller can adapt its state before
  // the new conversation is seen with the old choice in the rail.
  useLayoutEffect(() => {
    if (shownKey.current === conversationKey) return;
    // Noted before the controller is called, so a further run with the same key does nothing.
    shownKey.current = conversationKey;
    controller.followConversation();
  }, [controller, conversationKey]);

  // Used only as a trigger: a change in the live entries makes the effect below arrange the
  // sessions again.
  const agents = useStore(groupLiveStore.agents);
  // biome-ignore lint/correctness/useExhaustiveDependencies: who is in the group and at work has conversations.
  useEffect(() => controller.arrangeSessions(), [controller, team.members, agents]);

  const leadAgentId = leadOf(team)?.agentId;
  const leadSessionId = groupLiveStore.activeSessionIdFor(PRINCIPAL);
  // Memoised because this is a context value: a new object on each render would make all its
  // consumers render again. The project is the lead's agent, or the team's id when there is no
  // lead or it has no agent id.
  const scope = useMemo(
    () => ({
      projectId: leadAgentId || team.id,
      ...(leadSessionId && { sessionId: leadSessionId }),
      ...(spaceId && { spaceId }),
    }),
    [leadAgentId, team.id, leadSessionId, spaceId],
  );
  // The editors and the dialog stand outside the row but inside the scope, so they stay available
  // when the rail is closed.
  return (
    <ProjectResourceScopeProvider value={scope}>
      <div className="flex h-full min-h-none min-w-none">
        {railOpen && <SideRail {...props} controller={controller} />}
        <div className="flex min-h-none min-w-none flex-1 flex-col">
          <MainCard {...props} controller={controller} />
        </div>
      </div>
      <Editors {...props} controller={controller} />
      <RemoveDialog controller={controller} />
    </ProjectResourceScopeProvider>
  );
}

/** The body of a group's conversation tab: what the group has, and beside it what was chosen there. */
export const ProjectRail = (props: ProjectRailProps) => <Rail key={props.team.id} {...props} />;
