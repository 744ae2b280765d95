import type { ReadableAtom } from 'nanostores';
import {
  type ChatStreamEnvelope,
  kindOfEvent,
  RELAYED_REQUEST_PREFIX,
  type StreamEventKind,
} from '../../../shared/api/sessions/types';
import type { TeamAgentSession } from '../../../shared/api/team_records';
import { onChatStreamEvent } from '../../data/chat_operations';
import { getTeam, listTeamAgentSessions } from '../../data/team_operations';
import { onDaemonReconnected } from '../../stores/daemon_status_store';
import { onPossibleChange } from '../../stores/window_news';
import type { GroupLiveStore } from '../../team_store/group_live_store';
import type { TeamSessionBinding } from '../../team_store/group_state';
import type { GroupCatalogue } from './group_catalogue';

const EVENT_DELAY_MS = 500;
const POLL_INTERVAL_MS = 8000;

/** After these events the group's record or its sessions may be others. */
const TURN_KINDS: ReadonlySet<unknown> = new Set<StreamEventKind>([
  'turn_started',
  'turn_completed',
  'turn_failed',
  'cancelled',
  'task.result',
  'turn_steered',
]);

const toBindings = (sessions: readonly TeamAgentSession[]): TeamSessionBinding[] =>
  sessions.flatMap(({ role, memberId, sessionId, status }) =>
    role === 'main' && memberId && sessionId ? { memberId, sessionId, status } : [],
  );

interface Surroundings {
  spaceId: string;
  catalogue: GroupCatalogue;
  store: GroupLiveStore;
  /** The user sees a group; otherwise nothing is asked regularly. */
  isOpen: ReadableAtom<boolean>;
}

/** Keeps the record of the selected group and the sessions of its members current. */
export function followGroup(teamId: string, { spaceId, catalogue, store, isOpen }: Surroundings): () => void {
  let isEnded = false;
  let isRunning = false;
  let isWanted = false;
  let eventTimer: ReturnType<typeof setTimeout> | undefined;
  let pollTimer: ReturnType<typeof setTimeout> | undefined;

  const isActive = () =>
    (catalogue.findTeam(teamId)?.activeTaskCount ?? 0) > 0 ||
    Object.values(store.agents.get()).some((member) => member?.executing);

  /** Answers whether the daemon has told which conversations there are. */
  async function readGroup(): Promise<boolean> {
    const [team, sessions] = await Promise.all([
      // The list tells what is wrong with a group; its conversations go on meanwhile.
      getTeam(spaceId, teamId).catch(() => null),
      listTeamAgentSessions(teamId).catch((error: unknown) => {
        if (!isEnded) store.noteUnlisted(error);
        return null;
      }),
    ]);
    if (isEnded) return true;
    if (team) {
      catalogue.putTeam(team);
      if (team.goals) store.adoptGoals(team.goals);
    }
    if (sessions) await store.project(toBindings(sessions));
    return sessions !== null;
  }

  /** One reading at a time; whatever is asked meanwhile is served by one more. */
  async function refresh(): Promise<void> {
    isWanted = true;
    if (isRunning) return;
    isRunning = true;
    let isKnown = true;
    while (isWanted && !isEnded) {
      isWanted = false;
      isKnown = await readGroup();
    }
    isRunning = false;
    schedulePoll(!isKnown || isActive());
  }

  function schedulePoll(isNeeded: boolean): void {
    clearTimeout(pollTimer);
    if (isNeeded && !isEnded && isOpen.get()) pollTimer = setTimeout(refresh, POLL_INTERVAL_MS);
  }

  function followTurn(envelope: ChatStreamEnvelope): void {
    const { sessionId, requestId, type } = envelope;
    const isOwn = requestId.startsWith(RELAYED_REQUEST_PREFIX) || store.ownsSession(teamId, sessionId);
    const isTurnEvent =
      type === 'event' && TURN_KINDS.has(kindOfEvent(envelope.event)) && !envelope.event.memberId;
    if (!isOwn || !(isTurnEvent || type === 'completed' || type === 'error' || type === 'cancelled')) return;
    clearTimeout(eventTimer);
    eventTimer = setTimeout(refresh, EVENT_DELAY_MS);
  }

  void refresh();
  const removals = [
    onDaemonReconnected(refresh),
    onPossibleChange(() => {
      if (!isOpen.get()) return;
      store.outdateShown();
      void refresh();
    }),
    onChatStreamEvent(followTurn),
    store.onLocalSend((id) => {
      if (id === teamId) void refresh();
    }),
    isOpen.listen((isNowOpen) => {
      if (isNowOpen && isActive()) void refresh();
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
