/*
 * Draws the messages of one owner in a group, or what stands there while there are none.
 * MessageList reads the owner's messages from groupLiveStore and, for the lead, sends them through
 * cleanLeadTranscript before it marks those that can be tried again. The result goes to
 * ConversationMessageFlow, whose callbacks lead back to the store for earlier history and
 * approvals. EmptyConversation is built by the caller and passed in, and tells a conversation not
 * yet read from one that is empty.
 */
import { useStore } from '@nanostores/react';
import { type ReactNode, useMemo } from 'react';
import { ConversationMessageFlow } from '../../conversation/timeline/conversation_message_flow';
import { LoadingLine } from '../../design/loading_line';
import { isInternalIdentifier } from '../../messages/names/internal_identifiers';
import type { ChatMessage } from '../../messages/records/chat_message';
import type { Messages } from '../../messages/records/message_reading';
import type { StageRoom } from '../../session_chat/conversation_stage';
import { offerAnotherTry } from '../../session_chat/messages/failed_turns';
import { groupLiveStore } from '../../team_store/group_live_store';
import { type OwnerKey, PRINCIPAL } from '../../team_store/group_state';
import { useDrawnOwner, useIsRead, useOwner } from '../../team_store/use_owner';
import { MemberAvatar } from '../member_avatar';
import { useWorkTexts } from '../work_texts';
import { cleanLeadTranscript } from './lead_transcript';
import { useSight } from './use_sight';

/**
 * One shared array: a literal in its place would be new on each render and make the memos below
 * run again each time.
 */
const NO_MESSAGES: Messages = [];
/** The conversation of the user and the lead; the lead's answer announces itself before its turn has begun. */
function useLeadMessages(messages: Messages): Messages {
  const texts = useWorkTexts();
  const lead = useOwner(groupLiveStore.agents, PRINCIPAL);
  const profiles = useStore(groupLiveStore.profiles);
  const actorName = lead?.name.trim() || texts.lead;
  return useMemo(() => {
    // A profile's name wins, and a blank one counts as none. Without a name, an internal
    // identifier becomes the general word for an agent, while other ids are shown as they are.
    const resolveAgentName = (id: string) =>
      profiles.find((profile) => profile.id === id)?.name?.trim() ||
      (isInternalIdentifier(id) ? texts.agent : id);
    const shown = cleanLeadTranscript(messages, { actorName, resolveAgentName });
    const last = shown.at(-1);
    // A streaming answer without a turnId at the very end is one whose turn hasn't begun. Once the
    // turnId arrives the condition fails, and the line about thinking goes away.
    const isAwaited = last?.role === 'assistant' && last.status === 'streaming' && !last.turnId;
    // Both the list and the message are copied, because the originals belong to the store and the
    // cleaning remembers its results by message object.
    return isAwaited ? shown.with(-1, { ...last, liveNarrative: texts.thinking(actorName) }) : shown;
  }, [messages, actorName, profiles, texts]);
}

interface MessageListProps {
  ownerKey: OwnerKey;
  sessionId: string | undefined;
  userSenderLabel: string;
  room: StageRoom;
  empty: ReactNode;
  onRetry?(message: ChatMessage): void;
}

/** Apart from the conversation around it, since only this is drawn anew while an answer streams. */
export function MessageList({
  ownerKey,
  sessionId,
  userSenderLabel,
  room,
  empty,
  onRetry,
}: MessageListProps) {
  const messages = useDrawnOwner(groupLiveStore.agentMessages, ownerKey) ?? NO_MESSAGES;
  // Gets the messages as the store has them, including those that the cleaning leaves out of the
  // lead's conversation.
  useSight(sessionId, messages);
  // The hook can't be called conditionally, so for a member it runs on the shared empty list and
  // its result isn't used.
  const leadMessages = useLeadMessages(ownerKey === PRINCIPAL ? messages : NO_MESSAGES);
  const shown = ownerKey === PRINCIPAL ? leadMessages : messages;
  const offering = useMemo(() => (onRetry ? offerAnotherTry(shown) : shown), [onRetry, shown]);
  const owner = useOwner(groupLiveStore.agents, ownerKey);
  const pagination = useOwner(groupLiveStore.paginationByOwner, ownerKey);
  return (
    <ConversationMessageFlow
      {...room}
      messages={offering}
      sessionId={sessionId}
      userSenderLabel={userSenderLabel}
      speakerName={owner?.name}
      filterMemberMessages={false}
      hasMoreHistory={pagination?.hasMore}
      loadingEarlier={pagination?.isLoadingEarlier}
      onLoadEarlier={() => groupLiveStore.loadEarlierHistory(ownerKey)}
      onRetryUserMessage={onRetry}
      onApprovalDecision={(decision) => groupLiveStore.resolveToolApproval(sessionId, decision)}
      empty={empty}
    />
  );
}

interface EmptyConversationProps {
  ownerKey: OwnerKey;
  spaceId: string | null;
  hint: string;
  bottomPadding: number;
}

/** Who will answer, while nothing was said. */
export function EmptyConversation({ ownerKey, spaceId, hint, bottomPadding }: EmptyConversationProps) {
  const texts = useWorkTexts();
  const owner = useOwner(groupLiveStore.agents, ownerKey);
  const isRead = useIsRead(groupLiveStore, ownerKey);
  const error = useStore(groupLiveStore.error);
  const name = owner?.name || texts.agent;
  // Before the first read an empty list proves nothing, so the name and hint wait. If the store
  // reports an error, the loading line goes too, since it would promise messages that may not
  // come.
  if (!isRead) {
    return error ? null : (
      <div className="flex min-h-full" style={{ paddingBottom: bottomPadding }}>
        <LoadingLine>{texts.readingConversation}</LoadingLine>
      </div>
    );
  }
  return (
    <div
      className="member-chat-empty"
      style={{ paddingBottom: bottomPadding }}
      data-testid="member-chat-empty"
    >
      <MemberAvatar
        agentId={owner?.id}
        spaceId={spaceId}
        avatar={owner?.avatar}
        name={name}
        className="size-icon-hero text-lg"
      />
      <h2>{name}</h2>
      <p>{hint}</p>
    </div>
  );
}
