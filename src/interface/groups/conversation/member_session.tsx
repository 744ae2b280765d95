/*
 * Shows one session of a group's agent, read only except for stopping, retrying and answering
 * questions. AgentSessionWorkspace settles the session id and the labels, and mounts OpenSession
 * only once there is an id; until then a note stands in its place. OpenSession opens the
 * conversation in groupLiveStore, loads its history and builds the talk that retries and stops.
 * SessionMessages then enriches the messages, marks failed turns for another run and rewrites
 * incoming ones to name their sender. The key on OpenSession matters, as its conversation is
 * created once per mount.
 */
import { useStore } from '@nanostores/react';
import { ArrowLeft } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { PendingQueueTray } from '../../composer/queue/pending_queue_tray';
import { ConversationMessageFlow } from '../../conversation/timeline/conversation_message_flow';
import { useDrawnStore } from '../../conversation/timeline/use_drawn_store';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { LoadingLine } from '../../design/loading_line';
import { extractOriginSource } from '../../messages/executions/origin_source';
import { cleanInboundUserText, inboundDisplayText, joinTextParts } from '../../messages/history/inbound_text';
import type { ChatMessage } from '../../messages/records/chat_message';
import { ProjectResourceScopeProvider } from '../../rich_content/project_resource_scope';
import type { Conversation } from '../../session_chat/conversation';
import { ConversationStage, type StageRoom } from '../../session_chat/conversation_stage';
import { offerAnotherRun } from '../../session_chat/messages/failed_turns';
import { groupLiveStore } from '../../team_store/group_live_store';
import { ownerKeyOf, PRINCIPAL } from '../../team_store/group_state';
import { useOwner } from '../../team_store/use_owner';
import { useMessages } from '../../texts/message_formatter';
import { isPlaceholder } from '../main_session';
import type { MemberSessionProps } from '../rail/conversation_panels';
import { useWorkTexts } from '../work_texts';
import { findMemberOf } from '../work_view';
import { ReadOnlyFoot } from './read_only_foot';
import { createSessionTalk } from './session_talk';
import { useSight } from './use_sight';
import './member_chat.css';

/** The session's id; a member's own conversation may be asked for before it has begun. */
function useSessionId({ team, session }: Pick<MemberSessionProps, 'team' | 'session'>): string | null {
  const { sessionId, memberId = '' } = session;
  const member = findMemberOf(team, memberId);
  // If the member isn't found, the empty key stands in, so that the hook is still called.
  const known = useOwner(groupLiveStore.paginationByOwner, member ? ownerKeyOf(team, member) : '')?.sessionId;
  // A placeholder's own sessionId is never returned. Its real id comes from the member's
  // pagination, and the result stays null until that is known, which makes the workspace show its
  // note.
  return isPlaceholder(session) ? (known ?? null) : sessionId;
}

/** A session of a member, with everything that reached it and that it did. */
export function AgentSessionWorkspace(props: MemberSessionProps) {
  const { team, spaceId, session, agentName, roleTitle, onBackToChannel } = props;
  const texts = useWorkTexts();
  const sessionId = useSessionId(props);
  const { role, title, fileScope = [], memberId = '' } = session;
  // Some sessions name their member by memberId, others by agentId, so the second is tried if the
  // first finds nobody.
  const member = findMemberOf(team, memberId) ?? findMemberOf(team, session.agentId ?? '');
  const lead = useOwner(groupLiveStore.agents, PRINCIPAL);
  // The lead's own session has no instructor, and neither has one whose member wasn't found. This
  // decides further down how an incoming message is labelled.
  const instructor = member && !member.isLead ? texts.leadAsSender(lead?.name || texts.lead) : undefined;
  // The session's own agent comes first, then the member's. The id is part of the key of
  // OpenSession, so a change of it opens the conversation anew.
  const agentId = session.agentId || member?.agentId || 'principal';
  // Each role other than main and topic gets the label for reflection, so a new role would need a
  // branch here.
  const roleLabel =
    role === 'main' ? texts.mainSession : role === 'topic' ? texts.topicSession : texts.reflection;
  return (
    <section aria-label={texts.inspect(agentName)} className="member-session">
      <header className="member-chat-header">
        <h2>{agentName}</h2>
        {roleTitle && <Badge variant="secondary">{roleTitle}</Badge>}
        <Badge variant="outline">{roleLabel}</Badge>
        {role === 'topic' && title && title !== roleLabel && <span>{title}</span>}
        {fileScope.length > 0 && <span>{texts.writeLock(fileScope.join(', '))}</span>}
        <Button
          variant="ghost"
          size="xs"
          testid="session-back-to-channel"
          className="ms-auto"
          onClick={onBackToChannel}
        >
          <ArrowLeft aria-hidden />
          {texts.backToLead}
        </Button>
      </header>
      {sessionId ? (
        <OpenSession
          key={`${team.id}:${sessionId}:${agentId}`}
          spaceId={spaceId ?? ''}
          teamId={team.id}
          memberId={member?.id ?? ''}
          agentId={agentId}
          sessionId={sessionId}
          agentName={agentName}
          instructor={instructor}
          isLead={member?.isLead}
          onOpenLeadChat={onBackToChannel}
        />
      ) : (
        <>
          <p className="member-chat-note">
            {member?.isLead ? texts.emptySession : texts.noMemberConversation}
          </p>
          <ReadOnlyFoot isLead={member?.isLead} onOpenLeadChat={onBackToChannel} />
        </>
      )}
    </section>
  );
}

interface OpenSessionProps {
  isLead?: boolean;
  onOpenLeadChat(): void;
  spaceId: string;
  teamId: string;
  /**
   * Empty if the session belongs to no member that the team knows.
   */
  memberId: string;
  agentId: string;
  sessionId: string;
  agentName: string;
  /** Who gives the agent its work, unless that is the user. */
  instructor?: string;
}

function OpenSession(props: OpenSessionProps) {
  const { spaceId, teamId, memberId, agentId, sessionId, agentName, instructor, isLead, onOpenLeadChat } =
    props;
  const texts = useWorkTexts();
  // The initialiser runs once per mount, so later values of the ids would not reach the
  // conversation. The workspace therefore puts team, session and agent into the key. What it
  // leaves out, such as memberId, keeps its first value here.
  const [conversation] = useState(() =>
    groupLiveStore.openSession(sessionId, teamId, { id: memberId, agentId }),
  );
  // Built on the conversation above and kept as long, so that retry and stop act on the one that
  // is shown.
  const [talk] = useState(() => createSessionTalk(conversation, sessionId, agentId));
  const isTurnRunning = useStore(conversation.isTurnRunning);
  // The void makes the effect return nothing; React would otherwise be given the promise as a
  // cleanup. The next effect does return its result, so that following ends on unmount.
  useEffect(() => void conversation.history.load(), [conversation]);
  useEffect(() => talk.followAnswers(), [talk]);
  // Kept between renders, so the tray gets a new context only when the space or the group changes.
  const queueResumeContext = useMemo(() => ({ spaceId, teamId }), [spaceId, teamId]);
  const resourceScope = useMemo(
    () => ({ projectId: agentId, sessionId, spaceId }),
    [agentId, sessionId, spaceId],
  );
  return (
    <ProjectResourceScopeProvider value={resourceScope}>
      <ConversationStage
        label={texts.sessionMessages}
        scrollerTestId="agent-session-stream"
        composerTestId="agent-session-composer"
        jumpTestId="agent-session-jump"
      >
        {(room) => (
          <SessionMessages
            conversation={conversation}
            sessionId={sessionId}
            agentName={agentName}
            instructor={instructor}
            room={room}
            onRetry={talk.retry}
          />
        )}
      </ConversationStage>
      {/* A question in a conversation that the user has left for a new one shows nowhere else. */}
      <div className="member-session-queue">
        <PendingQueueTray
          sessionId={sessionId}
          projectId={agentId}
          scope="team"
          resumeContext={queueResumeContext}
        />
      </div>
      <ReadOnlyFoot
        isLead={isLead}
        onOpenLeadChat={onOpenLeadChat}
        onStop={isTurnRunning ? talk.stop : undefined}
      />
    </ProjectResourceScopeProvider>
  );
}

interface SessionMessagesProps extends Pick<OpenSessionProps, 'sessionId' | 'agentName' | 'instructor'> {
  conversation: Conversation;
  room: StageRoom;
  onRetry(message: ChatMessage): void;
}

function SessionMessages(props: SessionMessagesProps) {
  const { conversation, sessionId, agentName, instructor, room, onRetry } = props;
  const texts = useWorkTexts();
  const t = useMessages();
  // The messages are read here and not in OpenSession, so a streaming answer doesn't redraw the
  // queue tray and the foot.
  const messages = useDrawnStore(conversation.messages);
  // Gets the messages before they are enriched and relabelled, just as the conversation holds
  // them.
  useSight(sessionId, messages);
  const { isRead, hasMore, isLoadingEarlier } = useStore(conversation.history.pages);
  const error = useStore(groupLiveStore.error);

  // Each incoming message is rewritten once and remembered by its object, so an unchanged message
  // keeps its rewritten copy. The cache lives inside the memo: new texts or another instructor
  // start an empty one, since the old copies hold old labels.
  const describeInbound = useMemo(() => {
    const described = new WeakMap<ChatMessage, ChatMessage>();
    const labels = { schedule: texts.bySchedule, connector: texts.byConnector };
    /** Says of what reached the agent where it came from. */
    return (message: ChatMessage): ChatMessage => {
      // Messages of other roles count as known and pass through unchanged.
      const known = message.role === 'user' ? described.get(message) : message;
      if (known) return known;
      const origin = extractOriginSource(message);
      const isOfAgent = Boolean(message.source) && message.source !== 'user';
      // In a member's session, a message without a senderLabel gets the instructor's label, while
      // one with its own keeps it. Without an instructor, only a message whose source is set and
      // isn't the user can have a sender; otherwise the general label for incoming messages is
      // used.
      const sender = instructor || isOfAgent ? (message.senderLabel ?? instructor) : undefined;
      // A schedule or connector outranks a sender: with an origin the message is no instruction,
      // and its label comes from the origin's type even if an instructor exists.
      const isInstruction = sender !== undefined && !origin;
      const text = isInstruction ? cleanInboundUserText(joinTextParts(message)) : inboundDisplayText(message);
      // A copy, so the stored message stays as it was. Its text parts are joined into one at the
      // front, and the other parts follow in their order.
      const inbound: ChatMessage = {
        ...message,
        senderKind: 'event',
        senderLabel: origin ? labels[origin.type] : (sender ?? t('chat.inboundPerceptionLabel')),
        parts: [
          { id: `${message.id}_inbound`, type: 'text', state: 'done', text },
          ...message.parts.filter(({ type }) => type !== 'text'),
        ],
      };
      described.set(message, inbound);
      return inbound;
    };
  }, [texts, t, instructor]);
  // Neither value is passed on. They are read so that a changed profile or task redraws this and
  // runs the memo below again, as enrich puts their names into the messages.
  const profiles = useStore(groupLiveStore.profiles);
  const tasks = useStore(groupLiveStore.tasks);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the messages name agents and tasks
  const shown = useMemo(
    () => offerAnotherRun(groupLiveStore.enrich(messages, false)).map(describeInbound),
    [messages, describeInbound, profiles, tasks],
  );

  // An empty list means one of three things: read and truly empty gives the note, not yet read
  // gives the loading line, and not read with an error gives nothing.
  return (
    <ConversationMessageFlow
      {...room}
      messages={shown}
      speakerName={agentName}
      sessionId={sessionId}
      filterMemberMessages={false}
      hideMemberPrefix
      readableChannelTurns
      bottomPadding={24}
      hasMoreHistory={hasMore}
      loadingEarlier={isLoadingEarlier}
      onLoadEarlier={conversation.history.loadEarlier}
      onRetryUserMessage={onRetry}
      onApprovalDecision={conversation.decide}
      empty={
        <div className="flex min-h-full">
          {isRead ? (
            <p className="member-chat-note" role="status">
              {texts.emptySession}
            </p>
          ) : (
            !error && <LoadingLine>{texts.readingSession}</LoadingLine>
          )}
        </div>
      }
    />
  );
}
