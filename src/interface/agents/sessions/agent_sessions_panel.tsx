/*
 * Shows one lane of an agent's conversations at a time, either its talks with the user or its
 * reflections. The panel takes the lane from the workspace's selection, turns agent and lane into
 * the open chats, and passes these to Lane, which joins their messages and picks between history,
 * a note and the empty state. Choosing a tab or a pill only calls the workspace, and the change
 * comes back through its stores. The composer appears in the user lane alone.
 */
import { useStore } from '@nanostores/react';
import { MessageCircle, Plus, Sparkles, Square } from 'lucide-react';
import type { ReactNode } from 'react';
import { ConversationMessageFlow } from '../../conversation/timeline/conversation_message_flow';
import { Button } from '../../design/button';
import { EmptyState } from '../../design/empty_state';
import { LoadingLine } from '../../design/loading_line';
import { isRepeatedClick } from '../../design/repeated_click';
import { ConversationStage } from '../../session_chat/conversation_stage';
import { agentUnreadStore } from '../../stores/agent_unread_store';
import { useAgentsTexts } from '../agents_texts';
import type { AgentsWorkspace } from '../agents_workspace';
import type { AgentChat } from '../conversations/agent_chat';
import { sessionsOfLane } from '../conversations/session_lanes';
import { nameOfAgent } from '../list/agent_entries';
import { SegmentTabs } from '../segment_tabs';
import { AgentComposer } from './agent_composer';
import { useLaneChats, useLaneMessages } from './lane_view';
import { TalkPills } from './talk_pills';
import { useRunning } from './use_running';
import './agent_sessions.css';

interface PanelProps {
  workspace: AgentsWorkspace;
  agentId: string;
}

/** An agent's conversations with the user, and its reflections. */
export function AgentSessionsPanel({ workspace, agentId }: PanelProps) {
  const texts = useAgentsTexts();
  const lane = useStore(workspace.selection.lane);
  // The value is dropped, the subscription is what counts: laneUnread below is a plain call, and
  // without this line the tabs' dots would not follow the store.
  useStore(agentUnreadStore.unread);
  const chats = useLaneChats(workspace, agentId, lane);
  /** None until the daemon has told them. */
  const sessions = useStore(workspace.conversations.sessions)[agentId];
  // While the sessions are unknown, an empty lane shows a loading line if they are being read and
  // stays blank otherwise.
  const isReading = useStore(workspace.conversations.agentsBeingRead).has(agentId);
  // Counted from the agent's known sessions, not from the open chats, so the pills appear from the
  // second talk on.
  const talks = sessionsOfLane(sessions ?? [], 'user');
  const isTurnRunning = useRunning(workspace) !== null;
  const isUserLane = lane === 'user';
  const title = isUserLane ? texts.talkTitle : texts.reflectionTitle;
  const detail = isUserLane ? texts.talkDetail : texts.reflectionDetail;
  // Component and test ids switch together. The bar shows the action once a chat is open and the
  // empty state shows it only while there is none, so the two never stand side by side, and each
  // has its own id.
  const [Action, testid, emptyTestid] = isUserLane
    ? [NewTalkButton, 'agent-session-new', 'agent-session-empty-new']
    : [ReflectButton, 'agent-session-action', 'agent-session-empty-action'];

  return (
    <section className="agent-sessions" aria-label={title}>
      <div className="agent-lane-bar">
        <SegmentTabs
          items={[
            {
              id: 'reflection',
              label: texts.reflectionTitle,
              dot: agentUnreadStore.laneUnread(agentId, 'reflection'),
              testId: 'agent-session-tab-reflection',
            },
            {
              id: 'user',
              label: texts.talkTitle,
              dot: agentUnreadStore.laneUnread(agentId, 'user'),
              testId: 'agent-session-tab-user',
            },
          ]}
          active={lane}
          ariaLabel={texts.sessionLanes}
          onChange={workspace.setSessionLane}
        />
        <p title={detail}>{detail}</p>
        {chats.length > 0 && <Action workspace={workspace} agentId={agentId} testid={testid} />}
      </div>
      {isUserLane && talks.length > 1 && (
        <TalkPills
          agentId={agentId}
          talks={talks}
          currentId={chats[0]?.id}
          isTurnRunning={isTurnRunning}
          onChoose={(sessionId) => workspace.conversations.chooseTalk(agentId, sessionId)}
        />
      )}
      <Lane
        key={lane}
        workspace={workspace}
        agentId={agentId}
        chats={chats}
        isUserLane={isUserLane}
        empty={
          sessions ? (
            <EmptyState
              icon={isUserLane ? MessageCircle : Sparkles}
              heading={texts.notBegun(title)}
              hint={detail}
              testid="agent-session-empty"
            >
              <Action workspace={workspace} agentId={agentId} testid={emptyTestid} />
            </EmptyState>
          ) : (
            isReading && <LoadingLine>{texts.loadingTalk}</LoadingLine>
          )
        }
      />
    </section>
  );
}

interface ActionProps extends PanelProps {
  testid: string;
}

function NewTalkButton({ workspace, testid }: ActionProps) {
  const texts = useAgentsTexts();
  // A turn anywhere in the workspace blocks a new talk, a reflection or another agent's turn
  // included.
  const isBusy = useRunning(workspace) !== null;
  return (
    <Button
      variant="outline"
      size="sm"
      testid={testid}
      disabled={isBusy}
      onClick={(event) => isRepeatedClick(event) || workspace.startNewUserConversation()}
    >
      <Plus aria-hidden />
      {texts.newTalk}
    </Button>
  );
}

function ReflectButton({ workspace, agentId, testid }: ActionProps) {
  const texts = useAgentsTexts();
  const running = useRunning(workspace);
  // Only this agent's own reflection turns the button into a stop. During a talk, or while another
  // agent runs, it still offers to start one.
  const isReflecting = running?.agentId === agentId && running.lane === 'reflection';
  return (
    <Button
      variant={isReflecting ? 'outline' : 'default'}
      size="sm"
      testid={testid}
      onClick={() => (isReflecting ? workspace.stopAgentTurn() : workspace.runAgentReflection())}
    >
      {isReflecting ? <Square aria-hidden /> : <Sparkles aria-hidden />}
      {isReflecting ? texts.stopReflecting : texts.reflect}
    </Button>
  );
}

interface LaneProps extends PanelProps {
  chats: readonly AgentChat[];
  isUserLane: boolean;
  empty: ReactNode;
}

/**
 * The caller keys it by lane, so changing tabs mounts it afresh, while choosing another talk
 * within the lane keeps the composer in place.
 */
function Lane({ workspace, agentId, chats, isUserLane, empty }: LaneProps) {
  const texts = useAgentsTexts();
  const messages = useLaneMessages(chats);
  // The first chat stands for the lane: composer, error, paging and retry go by it, though the
  // messages are those of all the chats in turn. It is undefined for an empty list.
  const [chat] = chats;
  const agent = useStore(workspace.profiles.profiles).get(agentId);
  return (
    <ConversationStage
      composer={isUserLane && <AgentComposer workspace={workspace} agentId={agentId} chat={chat} />}
      scrollerTestId="agent-session-stream"
      composerTestId="agent-composer-container"
      jumpTestId="agent-session-jump"
    >
      {(room) => {
        // Two cases meet here. No chat at all gives the caller's empty content; a chat without
        // visible messages gives a note on its state. A reflection that so far holds just its
        // hidden instruction, with no failure, belongs to the second: one message in its store and
        // none in the list.
        if (!chat || messages.length === 0) {
          return (
            <div className="flex min-h-full" style={{ paddingBottom: room.bottomPadding }}>
              {chat ? <ChatState chat={chat} text={texts.noMessages} /> : empty}
            </div>
          );
        }
        return (
          <History
            // Each conversation opens at its end. The field around it stays, since a talk may begin while one writes.
            key={chat.id}
            {...room}
            chat={chat}
            messages={messages}
            speakerName={agent && nameOfAgent(agent)}
            onApprovalDecision={(decision) => workspace.submitAgentApprovalDecision(chats, decision)}
            onRetryUserMessage={(message) => workspace.retryUserMessage(chat, message)}
          />
        );
      }}
    </ConversationStage>
  );
}

/** In the place of messages: that there are none, or why they cannot be read. */
function ChatState({ chat, text }: { chat: AgentChat; text: string }) {
  const texts = useAgentsTexts();
  const error = useStore(chat.error);
  const { isRead } = useStore(chat.history.pages);
  // The error goes first: a read that failed before isRead became true would otherwise be shown as
  // still loading.
  if (error)
    return (
      <p className="agent-session-note" role="alert">
        {error}
      </p>
    );
  if (!isRead) return <LoadingLine>{texts.loadingTalk}</LoadingLine>;
  return <p className="agent-session-note">{text}</p>;
}

type HistoryProps = React.ComponentProps<typeof ConversationMessageFlow> & { chat: AgentChat };

/**
 * The chat is taken out and the remaining props go on to the message flow. Those written after the
 * spread win over equal names in it, so sessionId is the chat's own whatever the caller passes.
 */
function History({ chat, ...list }: HistoryProps) {
  const texts = useAgentsTexts();
  const error = useStore(chat.error);
  const { hasMore, isLoadingEarlier } = useStore(chat.history.pages);
  return (
    <>
      {error && (
        <p className="agent-session-note" role="alert">
          {error}
        </p>
      )}
      <ConversationMessageFlow
        tellsOwnFailures
        {...list}
        sessionId={chat.id}
        userSenderLabel={texts.user}
        filterMemberMessages={false}
        hasMoreHistory={hasMore}
        loadingEarlier={isLoadingEarlier}
        onLoadEarlier={chat.history.loadEarlier}
      />
    </>
  );
}
