/*
 * Draws the rail's list of members, each with a face, a post and marks for unread, asking and
 * busy. Below an unfolded member stand its topic sessions and its earlier main conversations. The
 * rows combine the controller's state with live stores, and clicks go back to the controller. A
 * mark appears on the member's row as long as the session it belongs to has no visible row of its
 * own, so folding a member moves the marks up to it.
 */
import { useStore } from '@nanostores/react';
import { useEffect } from 'react';
import type { Team, TeamAgentSession, TeamMember } from '../../../shared/api/team_records';
import { mergeClasses } from '../../design/merge_classes';
import { UnreadIndicator } from '../../design/unread_indicator';
import { talkWords } from '../../session_chat/talk_words';
import { projectUnreadStore } from '../../stores/project_unread_store';
import { groupLiveStore } from '../../team_store/group_live_store';
import { PRINCIPAL } from '../../team_store/group_state';
import { useFormats } from '../../texts/formats';
import { MemberAvatar } from '../member_avatar';
import { type Experts, knownMemberName, rosterMemberName } from '../member_names';
import { memberAsks, memberQuestions } from '../member_questions';
import { leadFirst } from '../settings/roster';
import { useWorkTexts } from '../work_texts';
import type { RailController } from './rail_controller';
import { RailRow, RailSection, RailToggle } from './rail_row';
import { findMainSession, sessionLabel, stripNameFromTitle } from './rail_sessions';
import { useRailTexts } from './rail_texts';
import { SessionRow, type SessionRowProps, SessionRows } from './session_rows';

/** Names a member as the conversations do. */
export function useMemberFaces({ experts }: { experts: Experts }) {
  // Both stores are subscribed to here, once for the whole list. The returned function uses no
  // hooks, so it may be called in a loop or a condition.
  const agents = useStore(groupLiveStore.agents);
  const profiles = useStore(groupLiveStore.profiles);
  return (member: TeamMember) => {
    // Live entries are kept under PRINCIPAL for the lead and under the member id for others.
    const entry = agents[member.isLead ? PRINCIPAL : member.id];
    const profile = profiles.find(({ id }) => id === member.agentId);
    // Before its profile is there, nobody knows that a member has no name.
    const nameOf = profile ? rosterMemberName : knownMemberName;
    // The live name wins unless it is blank. Without a profile the name may come out empty, so
    // callers have to cope with that.
    return {
      name: entry?.name.trim() || nameOf(member, profiles, experts),
      avatar: entry?.avatar || profile?.avatar || '',
      isExecuting: entry?.executing === true,
    };
  };
}

interface EarlierTalksProps extends Pick<SessionRowProps, 'controller' | 'member' | 'shownSessionId'> {
  sessions: readonly TeamAgentSession[];
}

/** Conversations that others have followed, told apart by what was said first. */
function EarlierTalks({ sessions, member, ...row }: EarlierTalksProps) {
  const texts = useRailTexts();
  const { formatMoment } = useFormats();
  const words = useStore(talkWords.words);
  const { agentId = '' } = member;
  // The array is new on every render, the joined string changes only with its content. As a
  // dependency it keeps the effect from reading again each time: ['a', 'b'] becomes 'a b' and is
  // split again below. The ids must therefore hold no spaces.
  const ids = sessions.map(({ sessionId }) => sessionId).join(' ');
  useEffect(() => {
    // Splitting an empty string gives a list with one empty id, so nothing is read when there are
    // no sessions.
    if (ids) void talkWords.read(agentId, ids.split(' '));
  }, [agentId, ids]);
  return sessions.map((session) => {
    const time = texts.earlierSession(formatMoment(session.updatedAtUnixMs));
    // Until the first words are read, the time serves as the label. After that the label shows the
    // words, and the tip gives both.
    const label = words[session.sessionId];
    return (
      <SessionRow
        key={session.sessionId}
        {...row}
        session={session}
        member={member}
        label={label || time}
        tip={label && `${time} · ${label}`}
      />
    );
  });
}

interface MemberSectionProps {
  team: Team;
  experts: Experts;
  controller: RailController;
  /** The session on show. */
  shownSession?: { sessionId: string; agentId?: string; role?: string };
}

/** Who is in the group and what each member works on in sessions of its own. */
export function MemberSection({ controller, team, experts, shownSession }: MemberSectionProps) {
  const texts = useRailTexts();
  // Session lists and unfolded members are both keyed by agent id, not by member id.
  const { sessions: lists, expandedMembers, filter } = useStore(controller.state);
  const faceOf = useMemberFaces({ experts });
  // Names the sessions that belong to a job or connector. They are left out of the topics below,
  // since their rows stand in the resource sections.
  const { resourceKeyBySessionId } = controller.attribution();
  const members = leadFirst(team.members);
  const questions = useStore(memberQuestions);
  const asksByCard = useStore(memberAsks);
  const waitingSessions = useStore(projectUnreadStore.waitingSessions);
  const { asks } = useWorkTexts();
  const unreadSessions = useStore(projectUnreadStore.unreadSessions);
  // Tells also which conversation is the present one.
  const pages = useStore(groupLiveStore.paginationByOwner);
  return (
    <RailSection label={texts.members} testid="team-agents-section">
      {members.length === 0 && <p className="px-item-gap text-muted-foreground text-xs">{texts.noMembers}</p>}
      {members.map((member) => {
        const { agentId = '', isLead = false, title = '' } = member;
        const { name, avatar, isExecuting } = faceOf(member);
        // The key of the live stores: questions, asks, pages and the active session are looked up
        // by it, whereas the session lists need the agent id.
        const ownerKey = isLead ? PRINCIPAL : member.id;
        const sessions = lists.get(agentId) ?? [];
        // A conversation that has just begun may not be listed yet.
        const currentId = groupLiveStore.activeSessionIdFor(ownerKey) ?? findMainSession(sessions)?.sessionId;
        // Only an explicit false for hasMessages drops a conversation; when the field is absent
        // the conversation stays in the list. The current one is left out because a click on the
        // member's row opens the main conversation.
        const isEarlier = ({ role, sessionId, hasMessages }: TeamAgentSession) =>
          role === 'main' && sessionId !== currentId && hasMessages !== false;
        const topics = sessions.filter(
          ({ role, sessionId }) => role === 'topic' && !resourceKeyBySessionId.has(sessionId),
        );
        // Latest first. A session without a time counts as 0 and sinks to the end: times 500, none
        // and 900 give 900, 500, none. toSorted leaves the filtered list as it is.
        const earlier = sessions
          .filter(isEarlier)
          .toSorted((left, right) => (right.updatedAtUnixMs ?? 0) - (left.updatedAtUnixMs ?? 0));
        const hasOthers = topics.length + earlier.length > 0;
        // For the lead only the live entry counts. For other members a running session is enough,
        // even when the live entry says nothing.
        const isBusy = isExecuting || (!isLead && sessions.some(({ status }) => status === 'running'));
        // A member can stay in the set of unfolded ones after its last other session is gone. It
        // then shows as folded, without a toggle.
        const isExpanded = expandedMembers.has(agentId) && hasOthers;
        // Tells whether a session has a visible row besides the member's. Those of jobs and
        // connectors have one only while the filter shows everything, because this section is then
        // on screen together with theirs. The comparison by identity works since both lists are
        // filtered from the same session objects.
        const isListed = (session: TeamAgentSession) =>
          resourceKeyBySessionId.has(session.sessionId)
            ? filter === 'all'
            : isExpanded && (topics.includes(session) || earlier.includes(session));
        // Sessions with a row of their own carry their mark there.
        const isAsking =
          questions[ownerKey] ||
          asksByCard[ownerKey] ||
          sessions.some((session) => session.sessionId in waitingSessions && !isListed(session));
        // The talk with the lead has a row of its own, too.
        const isUnread = sessions.some(
          (session) =>
            session.sessionId in unreadSessions &&
            !resourceKeyBySessionId.has(session.sessionId) &&
            !isListed(session) &&
            !(isLead && session.sessionId === currentId),
        );
        // Below a job or connector the session has a row of its own.
        const holdsShown =
          shownSession?.agentId === agentId && !resourceKeyBySessionId.has(shownSession.sessionId);
        // An earlier conversation also has the role "main", so the role alone can't tell whether
        // its own row is highlighted. With the member unfolded, a shown topic or earlier
        // conversation takes the highlight from the member's row; folded, the member's row gets it
        // back.
        const showsEarlier = earlier.some(({ sessionId }) => sessionId === shownSession?.sessionId);
        // The lead gets the fixed word. Others get their title without the name in it, so that the
        // row doesn't say the name twice. An empty post draws nothing.
        const post = isLead ? texts.lead : stripNameFromTitle(title, name);
        return (
          <div key={member.id} className="flex flex-col gap-micro">
            <RailRow
              testid={`floating-agent-${isLead ? 'principal' : member.id}`}
              tip={isLead ? texts.lead : title}
              isCurrent={holdsShown && !(isExpanded && (shownSession.role !== 'main' || showsEarlier))}
              onClick={() => controller.openMemberMain(member)}
              controls={
                hasOthers && (
                  <RailToggle
                    testid={`toggle-agent-sessions-${agentId}`}
                    label={isExpanded ? texts.hideMemberSessions(name) : texts.showMemberSessions(name)}
                    isOpen={isExpanded}
                    onClick={() => controller.toggleMember(agentId)}
                  />
                )
              }
            >
              <MemberAvatar
                agentId={agentId}
                spaceId={team.spaceId}
                avatar={avatar}
                name={name}
                className={mergeClasses('size-icon-lg', isBusy && 'ring-2 ring-warning')}
              />
              {/* A post without room for a few letters goes to the next line, which nobody sees. */}
              <span className="flex h-icon-md min-w-none flex-1 flex-wrap items-baseline gap-x-item-gap-sm overflow-hidden">
                <span className="max-w-full truncate text-foreground">{name}</span>
                {post && <span className="min-w-none flex-1 basis-icon-hero truncate text-2xs">{post}</span>}
              </span>
              <UnreadIndicator size={8} show={isUnread} />
              {(isAsking || (isBusy && pages[ownerKey]?.isRead !== false)) && (
                <span
                  data-testid={`member-busy-${agentId}`}
                  className="shrink-0 text-2xs text-warning-foreground-aa"
                >
                  {isAsking ? asks : isLead ? texts.thinking : texts.working}
                </span>
              )}
            </RailRow>
            {isExpanded && (
              <div data-testid={`agent-sessions-${agentId}`} className="flex flex-col gap-micro">
                <SessionRows
                  controller={controller}
                  rows={topics.map((session) => ({
                    session,
                    member,
                    label: sessionLabel(session),
                    tip: session.fileScope?.length
                      ? texts.writeLock(session.fileScope.join(', '))
                      : undefined,
                  }))}
                  shownSessionId={shownSession?.sessionId}
                />
                <EarlierTalks
                  controller={controller}
                  member={member}
                  sessions={earlier}
                  shownSessionId={shownSession?.sessionId}
                />
              </div>
            )}
          </div>
        );
      })}
    </RailSection>
  );
}
