import { atom, readonlyType } from 'nanostores';
import type { Agent } from '../../../shared/api/agent_records';
import type { PendingApproval } from '../../../shared/api/sessions/approval_records';
import {
  type ChatStreamEnvelope,
  isChunk,
  kindOfEvent,
  RELAYED_REQUEST_PREFIX,
  tellsTurnEnd,
} from '../../../shared/api/sessions/types';
import { type LiveAction, toolVerbPhrase } from '../../groups/board/team_status';
import { assigneeDisplayName } from '../../groups/member_names';
import { isAskToolName } from '../../messages/tools/inline_ask';
import type { GroupsBySession } from '../../stores/project_unread_store';
import { createReadRepeats } from '../../stores/read_repeats';
import { keepSameEntries } from '../../stores/share_unchanged';
import type { SessionLists } from '../../team_store/session_lists';
import { inLocale } from '../../texts/bilingual_text';
import type { GroupCatalogue } from './group_catalogue';
import { createSeatSearch } from './session_seats';

/** A session at work, whoever has it. */
interface Activity {
  /** As the events name who acts; else the one whose session it is. */
  memberName: string;
  memberId: string;
  verbPhrase: string;
  isWaiting: boolean;
  /** A card of this turn asks something: after its end somebody waits for the answer. */
  hasAsked?: boolean;
}

interface Surroundings {
  catalogue: Pick<GroupCatalogue, 'teams' | 'experts' | 'error' | 'read' | 'findTeam'>;
  getProfiles(): readonly Agent[];
  lists: SessionLists;
  /** Those of all sessions. */
  getPendingApprovals(): Promise<readonly PendingApproval[]>;
  /** Somebody has begun something or is done, in some group where none is named. */
  onWork(teamId?: string): void;
  /** Learns the sessions of groups in which somebody waits for the user, by the group. */
  onWaiting(teamIdBySession: GroupsBySession): void;
}

/** The present work of the groups' members, for the board, and the sessions in which they wait for the user. */
export function createLiveActions(surroundings: Surroundings) {
  const { catalogue, getProfiles, lists, getPendingApprovals, onWork, onWaiting } = surroundings;
  const { seatOf } = lists;
  const lookFor = createSeatSearch({
    async readTeams() {
      await catalogue.read();
      return catalogue.error.get() ? null : catalogue.teams.get();
    },
    lists,
  });
  /** By session, the latest last: who is done leaves the others at work. */
  const bySession = new Map<string, Activity>();
  /** Sessions that no group at work had: the assistant's, say, in another window. */
  const foreignIds = new Set<string>();
  /** Null where nobody has told yet. */
  const actions = atom<Readonly<Record<string, LiveAction | null>>>({});
  let areApprovalsRead = false;
  let areSeatsFound = true;

  function publish(): void {
    const known = [...bySession].flatMap(([sessionId, activity]) => {
      const seat = seatOf(sessionId);
      const team = seat && catalogue.findTeam(seat.teamId);
      return team ? [{ sessionId, activity, team, memberId: seat.memberId }] : [];
    });
    const waiting = known.filter(({ activity }) => activity.isWaiting);
    onWaiting(Object.fromEntries(waiting.map(({ sessionId, team }) => [sessionId, team.id])));
    const named = known.map(({ activity, team, memberId }) => {
      const assignee = activity.memberId || memberId;
      const name =
        activity.memberName.trim() ||
        assigneeDisplayName(assignee, team, getProfiles(), catalogue.experts.get());
      return { ...activity, teamId: team.id, name };
    });
    const askersOf = (teamId: string) => {
      const names = named.flatMap((other) => (other.isWaiting && other.teamId === teamId ? other.name : []));
      return [...new Set(names)].join(inLocale({ zh: '、', en: ', ' }));
    };
    // Nothing else needs the user, so that comes before what the others do.
    const latest = named
      .toSorted((left, right) => Number(left.isWaiting) - Number(right.isWaiting))
      .map(({ teamId, name, verbPhrase, isWaiting }): [string, LiveAction] => [
        teamId,
        { memberName: isWaiting ? askersOf(teamId) : name, verbPhrase },
      ]);
    const isKnown = areApprovalsRead && areSeatsFound;
    const untold = isKnown ? [] : catalogue.teams.get().map(({ id }): [string, null] => [id, null]);
    actions.set(keepSameEntries(actions.get(), Object.fromEntries([...untold, ...latest])));
  }

  /** Answers whether the session is new. */
  function note(sessionId: string, activity: Activity): boolean {
    const isNew = !bySession.delete(sessionId);
    bySession.set(sessionId, activity);
    return isNew;
  }

  function begin(sessionId: string, activity: Activity): void {
    const isNew = note(sessionId, activity);
    publish();
    if (isNew && !seatOf(sessionId)) void findSeats();
  }

  async function findSeats(): Promise<void> {
    const unplaced = [...bySession.keys()].filter((sessionId) => !seatOf(sessionId));
    const answers = await Promise.all(unplaced.map(lookFor));
    areSeatsFound = answers.every(Boolean);
    if (areSeatsFound) seatRepeats.end();
    else seatRepeats.noteFailure();
    // Not those that are over by now: they may have been a group's.
    for (const id of unplaced) if (areSeatsFound && bySession.has(id) && !seatOf(id)) foreignIds.add(id);
    publish();
  }

  function endWhere(isOver: (sessionId: string) => boolean): void {
    for (const sessionId of bySession.keys()) if (isOver(sessionId)) bySession.delete(sessionId);
    publish();
  }

  const waitingPhrase = () => inLocale({ zh: '等待你的审批', en: 'waiting for your approval' });
  const answerPhrase = () => inLocale({ zh: '等待你的回答', en: 'waiting for your answer' });

  // The page listens to the groups as long as it is there.
  const repeats = createReadRepeats(catalogue.teams, readWaiting);
  const seatRepeats = createReadRepeats(catalogue.teams, findSeats);

  /** Nobody tells again of what has waited since before the window was there. */
  async function readWaiting(): Promise<void> {
    const approvals = await getPendingApprovals().catch(() => null);
    if (approvals) repeats.end();
    else repeats.noteFailure();
    for (const { sessionId } of approvals ?? []) {
      const nobody = { memberName: '', memberId: '' };
      if (sessionId) note(sessionId, { ...nobody, verbPhrase: waitingPhrase(), isWaiting: true });
    }
    await findSeats();
    areApprovalsRead = approvals !== null;
    publish();
  }

  return {
    liveActionsByTeamId: readonlyType(actions),
    /** The groups and the names of agents may come later than what they do. */
    publish,
    forgetTeam: (teamId: string) => endWhere((sessionId) => seatOf(sessionId)?.teamId === teamId),
    readWaiting,
    /** Nobody has told of the ends of turns while the daemon was away. */
    readAnew(): Promise<void> {
      endWhere(() => true);
      return readWaiting();
    },

    follow(envelope: ChatStreamEnvelope): void {
      const { sessionId, requestId, type } = envelope;
      // The window's own turns with assistant and agents are nobody's in a group.
      const seat = seatOf(sessionId);
      const isForeign = !requestId.startsWith(RELAYED_REQUEST_PREFIX) && !seat;
      if (!sessionId || isForeign) return;
      const kind = type === 'event' ? kindOfEvent(envelope.event) : undefined;
      const current = bySession.get(sessionId);
      const isDone = type === 'completed' || kind === 'turn_completed';
      if (isDone || tellsTurnEnd(envelope)) {
        if (seat || (current && !foreignIds.has(sessionId))) onWork(seat?.teamId);
        if (isDone && current?.hasAsked)
          begin(sessionId, { ...current, verbPhrase: answerPhrase(), isWaiting: true });
        else if (current) endWhere((id) => id === sessionId);
        return;
      }
      if (type !== 'event') return;
      const { event } = envelope;
      const isHeard = kind === 'turn_started' || kind === 'turn_steered';
      const isDecided = current?.isWaiting && kind === 'tool_result';
      const act = (verbPhrase: string, isWaiting = false) =>
        begin(sessionId, {
          memberName: event.memberName ?? '',
          memberId: event.memberId ?? '',
          verbPhrase,
          isWaiting,
          hasAsked: !isHeard && (current?.hasAsked || isAskToolName(event.toolName ?? '')),
        });
      if (kind === 'turn_suspended_for_approval') act(waitingPhrase(), true);
      else if (kind === 'tool_executing') act(toolVerbPhrase(event.toolName ?? ''));
      else if (isDecided || (isHeard && current?.hasAsked) || ((isHeard || isChunk(event)) && !current)) {
        act(inLocale({ zh: '思考与生成回复', en: 'thinking and writing' }));
      }
      if (kind === 'turn_started' && seat) onWork(seat.teamId);
    },
  };
}
