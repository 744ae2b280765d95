import { useStore } from '@nanostores/react';
import { ArrowLeft } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { ConversationMessageFlow } from '../../conversation/timeline/conversation_message_flow';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { extractOriginSource } from '../../messages/executions/origin_source';
import { cleanInboundUserText, inboundDisplayText, joinTextParts } from '../../messages/history/inbound_text';
import type { ChatMessage } from '../../messages/records/chat_message';
import type { Messages } from '../../messages/records/message_reading';
import { ProjectResourceScopeProvider } from '../../rich_content/project_resource_scope';
import { ConversationStage, type StageRoom } from '../../session_chat/conversation_stage';
import { groupLiveStore } from '../../team_store/group_live_store';
import { isProvisional, type OwnerKey, ownerKeyOf, PRINCIPAL } from '../../team_store/group_state';
import { useDrawnOwner, useIsRead, useOwner } from '../../team_store/use_owner';
import { useMessages } from '../../texts/message_formatter';
import type { MemberSessionProps } from '../rail/conversation_panels';
import { useWorkTexts } from '../work_texts';
import { findMemberOf, mainSessionPlaceholderId } from '../work_view';
import { ReadOnlyFoot } from './read_only_foot';
import { inspectSession, type SessionInspector } from './session_inspector';
import './member_chat.css';

const NO_MESSAGES: Messages = [];
const MAX_LATEST = 16;

/** The session's id; a member's own conversation may be asked for before it has begun. */
function useSessionId({ team, session }: Pick<MemberSessionProps, 'team' | 'session'>): string | null {
  const { sessionId, memberId = '' } = session;
  const member = findMemberOf(team, memberId);
  const known = useOwner(groupLiveStore.paginationByOwner, member ? ownerKeyOf(team, member) : '')?.sessionId;
  if (sessionId !== mainSessionPlaceholderId(team.id, memberId)) return sessionId;
  return known && !isProvisional(known) ? known : null;
}

/** What goes on inside an agent: one of its sessions with everything that reached it and that it did. */
export function MemberSession(props: MemberSessionProps) {
  const { team, spaceId, session, agentName, roleTitle, onBackToChannel } = props;
  const texts = useWorkTexts();
  const sessionId = useSessionId(props);
  const { role, title, fileScope = [], memberId = '', status } = session;
  const member = findMemberOf(team, memberId) ?? findMemberOf(team, session.agentId ?? '');
  const lead = useOwner(groupLiveStore.agents, PRINCIPAL);
  const ownerKey = member && role === 'main' ? ownerKeyOf(team, member) : '';
  const isPresent = useOwner(groupLiveStore.paginationByOwner, ownerKey)?.sessionId === sessionId;
  const instructor = member && !member.isLead ? texts.leadAsSender(lead?.name || texts.lead) : undefined;
  const agentId = session.agentId || member?.agentId || 'principal';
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
          agentId={agentId}
          sessionId={sessionId}
          agentName={agentName}
          status={status}
          instructor={instructor}
          ownerKey={isPresent ? ownerKey : ''}
        />
      ) : (
        <p className="member-chat-note">{member?.isLead ? texts.emptySession : texts.noMemberConversation}</p>
      )}
      <ReadOnlyFoot isLead={member?.isLead} onOpenLeadChat={onBackToChannel} />
    </section>
  );
}

interface OpenSessionProps {
  spaceId: string;
  teamId: string;
  agentId: string;
  sessionId: string;
  status?: string;
  /** Who gives the agent its work, unless that is the user. */
  instructor?: string;
  agentName: string;
  /** Whose present conversation it is; empty for any other session. */
  ownerKey: OwnerKey;
}

function OpenSession({
  spaceId,
  teamId,
  agentId,
  agentName,
  sessionId,
  status,
  instructor,
  ownerKey,
}: OpenSessionProps) {
  const [inspector] = useState(() => inspectSession(spaceId, teamId, agentId, sessionId));
  const firstStatus = useRef(status);
  useEffect(() => inspector.open(firstStatus.current), [inspector]);
  const error = useStore(inspector.error);
  const resourceScope = useMemo(
    () => ({ projectId: agentId, sessionId, spaceId }),
    [agentId, sessionId, spaceId],
  );
  return (
    <ProjectResourceScopeProvider value={resourceScope}>
      {error && (
        <p role="alert" className="member-chat-error">
          {error}
        </p>
      )}
      <ConversationStage
        scrollerTestId="agent-session-stream"
        composerTestId="agent-session-composer"
        jumpTestId="agent-session-jump"
      >
        {(room) => (
          <SessionMessages
            inspector={inspector}
            sessionId={sessionId}
            agentName={agentName}
            instructor={instructor}
            ownerKey={ownerKey}
            room={room}
          />
        )}
      </ConversationStage>
    </ProjectResourceScopeProvider>
  );
}

interface SessionMessagesProps
  extends Pick<OpenSessionProps, 'sessionId' | 'agentName' | 'instructor' | 'ownerKey'> {
  inspector: SessionInspector;
  room: StageRoom;
}

function SessionMessages({
  inspector,
  sessionId,
  agentName,
  instructor,
  ownerKey,
  room,
}: SessionMessagesProps) {
  const texts = useWorkTexts();
  const t = useMessages();
  const isRead = useIsRead(inspector, inspector.ownerKey);
  // Of a present conversation the group knows the end already.
  const latest = useDrawnOwner(groupLiveStore.agentMessages, isRead ? '' : ownerKey);
  const stored = useDrawnOwner(inspector.agentMessages, inspector.ownerKey);
  const messages = useMemo(
    () => inspector.withFirstIds(stored ?? latest?.slice(-MAX_LATEST) ?? NO_MESSAGES),
    [inspector, stored, latest],
  );
  const pagination = useOwner(inspector.paginationByOwner, inspector.ownerKey);
  const error = useStore(inspector.error);

  const describeInbound = useMemo(() => {
    const described = new WeakMap<ChatMessage, ChatMessage>();
    const labels = { schedule: texts.bySchedule, connector: texts.byConnector };
    /** Says of what reached the agent where it came from. */
    return (message: ChatMessage): ChatMessage => {
      const known = message.role === 'user' ? described.get(message) : message;
      if (known) return known;
      const origin = extractOriginSource(message);
      const isInstruction = instructor !== undefined && !origin;
      const text = isInstruction ? cleanInboundUserText(joinTextParts(message)) : inboundDisplayText(message);
      const inbound: ChatMessage = {
        ...message,
        senderKind: 'event',
        senderLabel: origin ? labels[origin.type] : (instructor ?? t('chat.inboundPerceptionLabel')),
        parts: [
          { id: `${message.id}_inbound`, type: 'text', state: 'done', text },
          ...message.parts.filter(({ type }) => type !== 'text'),
        ],
      };
      described.set(message, inbound);
      return inbound;
    };
  }, [texts, t, instructor]);
  const shown = useMemo(() => messages.map(describeInbound), [messages, describeInbound]);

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
      hasMoreHistory={pagination?.hasMore}
      loadingEarlier={pagination?.loadingEarlier}
      onLoadEarlier={inspector.loadEarlier}
      onApprovalDecision={(decision) => inspector.resolveToolApproval(sessionId, decision)}
      empty={
        <p className="member-chat-note" role="status">
          {isRead || error ? texts.emptySession : texts.readingSession}
        </p>
      }
    />
  );
}
