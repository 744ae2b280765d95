/*
 * Turns chat stream events into one current action for each group: who is busy and with what. An
 * event is matched to the group that owns its session, then sets, keeps or clears that group's
 * action. Starts and ends of turns also make the catalogue read its list again a moment later.
 */
import { atom, readonlyType } from 'nanostores';
import type { ChatStreamEnvelope, DeliveredStreamEvent } from '../../../shared/api/sessions/types';
import type { Team } from '../../../shared/api/team_records';
import { assigneeDisplayName } from '../../groups/board/member_names';
import { toolVerbPhrase } from '../../groups/board/team_status';
import { inLocale } from '../../tool_cards/names/bilingual_text';
import type { LiveAction } from '../group_panels';
import type { GroupLiveStore } from '../store/group_live_store';
import { PRINCIPAL } from '../store/group_state';
import type { GroupCatalogue } from './group_catalogue';

const END_TYPES: ReadonlySet<string> = new Set([
  'turn_completed',
  'turn_failed',
  'chat_stream_done',
  'cancelled',
]);
const THINKING_TYPES: ReadonlySet<string> = new Set(['turn_started', 'thinking_delta', 'text_delta']);

/** What the members of the groups are doing right now, for the board. */
export function createLiveActions(catalogue: GroupCatalogue, store: GroupLiveStore) {
  const actions = atom<Readonly<Record<string, LiveAction>>>({});

  /** The event's member, else the one whose conversation the session is. */
  function actorName(team: Team, sessionId: string, { memberName, memberId }: DeliveredStreamEvent): string {
    const owner = store.ownerOf(sessionId);
    // PRINCIPAL marks an owner that isn't a member id, so the name lookup gets null in its place.
    const assignee = memberId || (owner === PRINCIPAL ? null : owner);
    return (
      memberName?.trim() || assigneeDisplayName(assignee, team, store.profiles.get(), catalogue.experts.get())
    );
  }

  function setAction(teamId: string, action?: LiveAction): void {
    // The group's entry is taken out first, so a call without an action removes it.
    const { [teamId]: known, ...others } = actions.get();
    // Equal actions aren't published again, which spares the listeners repeated events; clearing a
    // group that has no action changes nothing either.
    const isSame = known?.memberName === action?.memberName && known?.verbPhrase === action?.verbPhrase;
    if (!isSame) actions.set(action ? { ...others, [teamId]: action } : others);
  }

  return {
    liveActionsByTeamId: readonlyType(actions),
    forgetTeam: (teamId: string) => setAction(teamId),
    /** Nobody has told of the ends of turns while the daemon was away. */
    forgetAll: () => actions.set({}),

    follow(envelope: ChatStreamEnvelope): void {
      const { sessionId, type } = envelope;
      const team = catalogue.teams.get().find(({ id }) => sessionId && store.ownsSession(id, sessionId));
      if (!team) return;
      // An end can come as the envelope's own type or as an event inside it, and both must clear
      // the action.
      const isEnd =
        type === 'completed' ||
        type === 'error' ||
        type === 'cancelled' ||
        (type === 'event' && END_TYPES.has(envelope.event.eventType));
      if (isEnd) {
        setAction(team.id);
        catalogue.scheduleRead();
        return;
      }
      if (type !== 'event') return;
      const { event } = envelope;
      if (event.eventType === 'tool_executing') {
        const verbPhrase = toolVerbPhrase(event.toolName ?? '');
        setAction(team.id, { memberName: actorName(team, sessionId, event), verbPhrase });
      } else if (THINKING_TYPES.has(event.eventType) && !actions.get()[team.id]) {
        const verbPhrase = inLocale({ zh: '思考与生成回复', en: 'thinking and writing' });
        setAction(team.id, { memberName: actorName(team, sessionId, event), verbPhrase });
      }
      if (event.eventType === 'turn_started') catalogue.scheduleRead();
    },
  };
}

export type LiveActions = ReturnType<typeof createLiveActions>;
