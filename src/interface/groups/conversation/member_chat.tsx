/*
 * Draws the chat panel of a project group and decides which of three views it shows. Without a
 * memberId it is the lead's conversation with a composer, or a prompt to add members if the group
 * has no lead; with one it is that member's conversation, read only. Both conversations go through
 * the same inner component, which looks up agent and session by owner key in groupLiveStore, sets
 * the resource scope and leaves the messages to MessageList. What differs, such as composer,
 * sender label, hint and retry, is handed in by the caller.
 */
import { useStore } from '@nanostores/react';
import { Users } from 'lucide-react';
import { type ReactNode, useEffect, useMemo } from 'react';
import { Button } from '../../design/button';
import { EmptyState } from '../../design/empty_state';
import { handFocusTo } from '../../design/focus_handover';
import type { ChatMessage } from '../../messages/records/chat_message';
import { activeRoute } from '../../navigation/active_route';
import { router } from '../../navigation/router';
import { MessageQuoteScopeProvider } from '../../resources/view_contexts';
import { ProjectResourceScopeProvider } from '../../rich_content/project_resource_scope';
import { ConversationStage } from '../../session_chat/conversation_stage';
import { groupLiveStore } from '../../team_store/group_live_store';
import { leadOf, type OwnerKey, PRINCIPAL } from '../../team_store/group_state';
import { useOwner } from '../../team_store/use_owner';
import { MemberAvatar } from '../member_avatar';
import type { MemberChatProps } from '../rail/conversation_panels';
import { nextSettingsSection } from '../settings/settings_section';
import { useWorkTexts } from '../work_texts';
import { LeadComposer } from './lead_composer';
import { openLeadComposing } from './lead_composing';
import { EmptyConversation, MessageList } from './member_chat_messages';
import { MemberQuestion } from './member_question';
import { OtherQuestions } from './other_questions';
import { ReadOnlyFoot } from './read_only_foot';
import './member_chat.css';

/**
 * Heard on window, so whoever sends it needs no reference to this panel, but has to use exactly
 * this name.
 */
const INSPECT_EVENT = 'tessarin:inspect-principal-session';

/** A conversation of a project group: the lead's, in which the user writes, or what a member has worked on. */
export function MemberChatPanel({
  team,
  spaceId,
  memberId,
  onInspectLeadSession,
  onOpenLeadChat,
  onOpenMember,
  onOpenSession,
}: MemberChatProps) {
  // The effect stands above the early return for a group without a lead, since hooks have to run
  // in the same order on each render.
  useEffect(() => {
    const inspect = () => {
      // The route is asked when the event arrives, not when the listener is added, so an event
      // during another route does nothing even while the panel is mounted.
      if (activeRoute.isRouteActive('work')) onInspectLeadSession();
    };
    window.addEventListener(INSPECT_EVENT, inspect);
    return () => window.removeEventListener(INSPECT_EVENT, inspect);
  }, [onInspectLeadSession]);

  // Only the lead's conversation needs a lead: with a memberId the panel goes on even if the group
  // has none.
  if (memberId === null && !leadOf(team)) return <NoLead teamId={team.id} />;
  // The keys make React mount a conversation anew when the group or the member changes, so no
  // local state passes from one to the next. The lead's key also has the space, because its drafts
  // are opened by space and group.
  return memberId === null ? (
    <LeadConversation
      key={`${spaceId}:${team.id}`}
      team={team}
      spaceId={spaceId ?? ''}
      onOpenMember={onOpenMember}
      onOpenSession={onOpenSession}
    />
  ) : (
    <MemberConversation
      key={`${team.id}:${memberId}`}
      teamId={team.id}
      memberId={memberId}
      spaceId={spaceId}
      onOpenLeadChat={onOpenLeadChat}
    />
  );
}

/** A new group has nobody to talk to. */
function NoLead({ teamId }: { teamId: string }) {
  const texts = useWorkTexts();
  // The button that opened the group is gone with its screen, and there is no field to take the keyboard.
  useEffect(() => handFocusTo('group-manage-members'), []);
  // The same string is the testid of the button below, so the two have to change together.
  return (
    <EmptyState icon={Users} heading={texts.noLead} hint={texts.noLeadHint} testid="group-without-lead">
      <Button
        size="sm"
        testid="group-manage-members"
        onClick={() => {
          // The section is chosen before the navigation, so that it is already set when the
          // settings tab is drawn.
          nextSettingsSection.set('members');
          router.navigate('work', { teamId, tab: 'settings' });
        }}
      >
        {texts.manageMembers}
      </Button>
    </EmptyState>
  );
}

interface LeadConversationProps extends Pick<MemberChatProps, 'team' | 'onOpenMember' | 'onOpenSession'> {
  /**
   * A missing space arrives here as an empty string, since the panel replaces null before passing
   * it on.
   */
  spaceId: string;
}

/** Several groups' drafts stay apart, so each has its own. */
function LeadConversation({ team, spaceId, onOpenMember, onOpenSession }: LeadConversationProps) {
  const { id: teamId } = team;
  // This runs on each render, and the effect and the memo below depend on its result. It has to
  // give the same object for the same space and group, or the connection would be closed and
  // opened again with each render.
  const composing = openLeadComposing(spaceId, teamId);
  // What connect returns is handed to React as the cleanup, so the connection ends when the group
  // is left.
  useEffect(() => composing.connect(), [composing]);
  // The provider takes a function that gives the composing. It is kept between renders, because a
  // new function each time would change the context value and redraw those who read it.
  const getQuoteScope = useMemo(() => () => composing, [composing]);
  const texts = useWorkTexts();
  // A failure is shown above the conversation and doesn't replace it, so the messages and the
  // draft stay in view.
  const error = useStore(groupLiveStore.talkFailure);
  const sessionId = useSessionId(PRINCIPAL);
  return (
    <MessageQuoteScopeProvider value={getQuoteScope}>
      {error && (
        <p role="alert" className="member-chat-error" data-testid="member-chat-error">
          {error}
        </p>
      )}
      <Conversation
        ownerKey={PRINCIPAL}
        spaceId={spaceId}
        userSenderLabel={texts.user}
        hint={texts.noLeadConversation}
        onRetry={composing.retry}
        composer={
          <>
            <OtherQuestions team={team} onOpenMember={onOpenMember} onOpenSession={onOpenSession} />
            <MemberQuestion team={team} spaceId={spaceId} onOpenMember={onOpenMember} />
            <LeadComposer composing={composing} teamId={teamId} spaceId={spaceId} sessionId={sessionId} />
          </>
        }
      />
    </MessageQuoteScopeProvider>
  );
}

interface MemberConversationProps extends Pick<MemberChatProps, 'spaceId' | 'onOpenLeadChat'> {
  teamId: string;
  memberId: string;
}

/**
 * In a member's conversation the messages with the user's role are labelled as the lead's, which
 * is why the lead is looked up as well. No onRetry is passed, so no message is offered for another
 * try.
 */
function MemberConversation({ teamId, memberId, spaceId, onOpenLeadChat }: MemberConversationProps) {
  const texts = useWorkTexts();
  const lead = useOwner(groupLiveStore.agents, PRINCIPAL);
  const member = useOwner(groupLiveStore.agents, memberId);
  // The history is asked for on mount and again for another memberId. The promise is dropped on
  // purpose: the messages are read from the store, not from its result.
  useEffect(() => {
    void groupLiveStore.ensureMemberHistory(memberId);
  }, [memberId]);
  // An empty name falls back as well, not just a missing member. The position is left out of the
  // header if it equals this name, so it isn't read twice.
  const name = member?.name || texts.agent;
  return (
    <>
      <header className="member-chat-header">
        <MemberAvatar agentId={member?.id} spaceId={spaceId} avatar={member?.avatar} name={name} />
        <h2>{name}</h2>
        {member?.position && member.position !== name && <span>{member.position}</span>}
        {member?.executing && <em role="status">{texts.atWork}</em>}
      </header>
      <Conversation
        ownerKey={memberId}
        spaceId={spaceId}
        userSenderLabel={texts.leadAsSender(lead?.name || texts.lead)}
        hint={texts.noMemberConversation}
        composer={
          <ReadOnlyFoot
            onOpenLeadChat={onOpenLeadChat}
            onStop={member?.executing ? () => groupLiveStore.talkTo(teamId, memberId).stop() : undefined}
          />
        }
      />
    </>
  );
}

/** None as long as the daemon hasn't named it. */
const useSessionId = (ownerKey: OwnerKey): string | undefined =>
  useOwner(groupLiveStore.paginationByOwner, ownerKey)?.sessionId;

interface ConversationProps {
  /**
   * PRINCIPAL for the lead, otherwise the member's id; agent, session, messages and pagination are
   * all looked up by it.
   */
  ownerKey: OwnerKey;
  spaceId: string | null;
  userSenderLabel: string;
  /** Stands under the owner's name while nothing was said. */
  hint: string;
  /** Nothing where one can only read. */
  composer?: ReactNode;
  /**
   * Its absence also switches off the marking of messages that can be tried again.
   */
  onRetry?(message: ChatMessage): void;
}

function Conversation({ ownerKey, spaceId, userSenderLabel, hint, composer, onRetry }: ConversationProps) {
  // The agent's id serves as the projectId of the resource scope. It is undefined until the store
  // has an agent for this owner.
  const agentId = useOwner(groupLiveStore.agents, ownerKey)?.id;
  const sessionId = useSessionId(ownerKey);
  // Kept until one of the ids changes, because a new object on each render would redraw everything
  // that reads the scope. A null space becomes undefined here.
  const resourceScope = useMemo(
    () => ({ projectId: agentId, sessionId, spaceId: spaceId ?? undefined }),
    [agentId, sessionId, spaceId],
  );
  return (
    <ProjectResourceScopeProvider value={resourceScope}>
      <ConversationStage
        composer={composer}
        scrollerTestId="member-chat-scroller"
        composerTestId="floating-composer-container"
        jumpTestId="member-chat-jump"
      >
        {(room) => (
          <MessageList
            ownerKey={ownerKey}
            sessionId={sessionId}
            room={room}
            userSenderLabel={userSenderLabel}
            onRetry={onRetry}
            empty={
              <EmptyConversation
                ownerKey={ownerKey}
                spaceId={spaceId}
                hint={hint}
                bottomPadding={room.bottomPadding}
              />
            }
          />
        )}
      </ConversationStage>
    </ProjectResourceScopeProvider>
  );
}
