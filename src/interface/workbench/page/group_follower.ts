import type { ReadableAtom } from 'nanostores';
import {
  type ChatStreamEnvelope,
  kindOfEvent,
  RELAYED_REQUEST_PREFIX,
  tellsTurnEnd,
} from '../../../shared/api/sessions/types';
import type { TeamAgentSession } from '../../../shared/api/team_records';
import { onChatStreamEvent } from '../../data/chat_operations';
import { getTeam } from '../../data/team_operations';
import { onDaemonReconnected } from '../../stores/daemon_status_store';
import { createSingleRuns } from '../../stores/single_runs';
import { onPossibleChange } from '../../stores/window_news';
import type { GroupLiveStore } from '../../team_store/group_live_store';
import type { TeamSessionBinding } from '../../team_store/group_state';
import { sessionLists } from '../../team_store/session_lists';
import type { GroupCatalogue } from './group_catalogue';

const EVENT_DELAY_MS = 500;
const POLL_INTERVAL_MS = 8000;

const toBindings = (sessions: readonly TeamAgentSession[]): TeamSessionBinding[] =>
  sessions.flatMap(({ role, memberId, sessionId, status }) =>
    role === 'main' && memberId && sessionId ? { memberId, sessionId, status } : [],
  );

interface Surroundings {
  spaceId: string;
  catalogue: GroupCatalogue;
  store: GroupLiveStore;
  /** The page is in sight. */
  isShown: ReadableAtom<boolean>;
  /** The user sees a group; otherwise nothing is asked regularly. */
  isOpen: ReadableAtom<boolean>;
}

/** Keeps the record of the selected group and the sessions of its members current. */
export function followGroup(teamId: string, surroundings: Surroundings): () => void {
  const { spaceId, catalogue, store, isShown, isOpen } = surroundings;
  const sessions = sessionLists.of(teamId);
  /** Sessions that were looked for; those that still aren't listed are nobody's here. */
  const soughtIds = new Set<string>();
  let isEnded = false;
  /** Something has happened that nobody has seen. */
  let isOutdated = false;
  let eventTimer: ReturnType<typeof setTimeout> | undefined;
  let pollTimer: ReturnType<typeof setTimeout> | undefined;

  const isActive = () =>
    (catalogue.findTeam(teamId)?.activeTaskCount ?? 0) > 0 ||
    Object.values(store.agents.get()).some((member) => member?.executing);

  const reads = createSingleRuns(async () => {
    isOutdated = false;
    const [team] = await Promise.all([
      // The list tells what is wrong with a group; its conversations go on meanwhile.
      getTeam(spaceId, teamId).catch(() => null),
      sessions.read(),
    ]);
    if (isEnded) return;
    if (team) {
      catalogue.putTeam(team);
      if (team.goals) store.adoptGoals(team.goals);
    }
    const { value, cause } = sessions.known.get();
    if (cause) store.noteUnlisted(cause);
    else if (value) await store.project(toBindings(value));
    schedulePoll(cause !== null || isActive());
  });
  const refresh = () => void reads.start();

  function schedulePoll(isNeeded: boolean): void {
    clearTimeout(pollTimer);
    if (isNeeded && !isEnded && isOpen.get()) pollTimer = setTimeout(refresh, POLL_INTERVAL_MS);
  }

  function refreshSoon(): void {
    clearTimeout(eventTimer);
    eventTimer = setTimeout(refresh, EVENT_DELAY_MS);
  }

  /** The conversation tells itself how its turn goes on. What comes of one, and whose a new session is, must be read. */
  function followTurn(envelope: ChatStreamEnvelope): void {
    const { sessionId, requestId, type } = envelope;
    const kind = type === 'event' && !envelope.event.memberId && kindOfEvent(envelope.event);
    const isStart = kind === 'turn_started';
    if (!isStart && kind !== 'task.result' && !tellsTurnEnd(envelope)) return;
    const seat = sessionLists.seatOf(sessionId);
    const isFollowed = store.ownsSession(teamId, sessionId);
    if (seat ? seat.teamId !== teamId : !isFollowed) {
      if (seat || soughtIds.has(sessionId) || !requestId.startsWith(RELAYED_REQUEST_PREFIX)) return;
      soughtIds.add(sessionId);
      refreshSoon();
    } else if (isStart && seat && isFollowed) schedulePoll(true);
    else if (isShown.get()) refreshSoon();
    else isOutdated = true;
  }

  refresh();
  const removals = [
    onDaemonReconnected(refresh),
    onPossibleChange(() => {
      if (!isOpen.get()) return;
      store.outdateShown();
      refresh();
    }),
    onChatStreamEvent(followTurn),
    isOpen.listen((isNowOpen) => {
      if (isNowOpen && (isOutdated || isActive())) refresh();
      else schedulePoll(false);
    }),
  ];
  return () => {
    isEnded = true;
    clearTimeout(eventTimer);
    clearTimeout(pollTimer);
    for (const remove of removals) remove();
  };
}
