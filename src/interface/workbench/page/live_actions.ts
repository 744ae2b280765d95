import { atom, readonlyType } from 'nanostores';
import {
  type ChatStreamEnvelope,
  type DeliveredStreamEvent,
  endsTurn,
  isChunk,
  kindOfEvent,
} from '../../../shared/api/sessions/types';
import type { Team } from '../../../shared/api/team_records';
import { type LiveAction, toolVerbPhrase } from '../../groups/board/team_status';
import { assigneeDisplayName } from '../../groups/member_names';
import { keepSameEntries } from '../../messages/records/share_unchanged';
import type { GroupLiveStore } from '../../team_store/group_live_store';
import { PRINCIPAL } from '../../team_store/group_state';
import { inLocale } from '../../texts/bilingual_text';
import type { GroupCatalogue } from './group_catalogue';

/** What the members of the groups are doing right now, for the board. */
export function createLiveActions(catalogue: GroupCatalogue, store: GroupLiveStore) {
  /** By session, the latest last: who is done leaves the others at work. */
  const bySession = new Map<string, LiveAction & { teamId: string; isWaiting: boolean }>();
  const actions = atom<Readonly<Record<string, LiveAction>>>({});

  function publish(): void {
    const latest = [...bySession.values()].map(({ teamId, isWaiting: _, ...action }) => [teamId, action]);
    actions.set(keepSameEntries(actions.get(), Object.fromEntries(latest)));
  }

  /** The event's member, else the one whose conversation the session is. */
  function actorName(team: Team, sessionId: string, { memberName, memberId }: DeliveredStreamEvent): string {
    const owner = store.ownerOf(sessionId);
    const assignee = memberId || (owner === PRINCIPAL ? null : owner);
    return (
      memberName?.trim() || assigneeDisplayName(assignee, team, store.profiles.get(), catalogue.experts.get())
    );
  }

  function begin(
    team: Team,
    sessionId: string,
    event: DeliveredStreamEvent,
    verbPhrase: string,
    isWaiting = false,
  ): void {
    const memberName = actorName(team, sessionId, event);
    bySession.delete(sessionId);
    bySession.set(sessionId, { teamId: team.id, memberName, verbPhrase, isWaiting });
    publish();
  }

  function endWhere(isOver: (sessionId: string, teamId: string) => boolean): void {
    for (const [sessionId, { teamId }] of bySession) {
      if (isOver(sessionId, teamId)) bySession.delete(sessionId);
    }
    publish();
  }

  return {
    liveActionsByTeamId: readonlyType(actions),
    forgetTeam: (teamId: string) => endWhere((_sessionId, id) => id === teamId),
    /** Nobody has told of the ends of turns while the daemon was away. */
    forgetAll: () => endWhere(() => true),

    follow(envelope: ChatStreamEnvelope): void {
      const { sessionId, type } = envelope;
      const team = catalogue.teams.get().find(({ id }) => sessionId && store.ownsSession(id, sessionId));
      if (!team) return;
      const isEnd =
        type === 'completed' ||
        type === 'error' ||
        type === 'cancelled' ||
        (type === 'event' && endsTurn(envelope.event));
      if (isEnd) {
        endWhere((id) => id === sessionId);
        catalogue.scheduleRead();
        return;
      }
      if (type !== 'event') return;
      const { event } = envelope;
      const kind = kindOfEvent(event);
      const current = bySession.get(sessionId);
      const isDecided = current?.isWaiting && kind === 'tool_result';
      if (kind === 'turn_suspended_for_approval') {
        const waiting = inLocale({ zh: '等待你的审批', en: 'waiting for your approval' });
        begin(team, sessionId, event, waiting, true);
      } else if (kind === 'tool_executing') {
        begin(team, sessionId, event, toolVerbPhrase(event.toolName ?? ''));
      } else if (isDecided || ((kind === 'turn_started' || isChunk(event)) && !current)) {
        begin(team, sessionId, event, inLocale({ zh: '思考与生成回复', en: 'thinking and writing' }));
      }
      if (kind === 'turn_started') catalogue.scheduleRead();
    },
  };
}
