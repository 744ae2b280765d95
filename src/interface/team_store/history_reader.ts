/*
 * Fetches the stored messages of group sessions, joins each page to what the shared state already
 * holds, and takes away the live messages that the stored ones make superfluous. A read of a
 * conversation's end usually goes from findJob through runRequest to pullHistoryPage, then to
 * storePage, prunePersistedLive and the publisher. Requests that arrive during a session's read
 * collapse into one follow-up read. Each page request carries its own validity check, asked before
 * and after the network call, so an answer that comes too late changes nothing. Reading ahead for
 * other groups goes round the request queue and only fills the state.
 */
import type { JsonRecord } from '../../shared/api/json_record';
import type { PendingApproval } from '../../shared/api/sessions/types';
import type { Team } from '../../shared/api/team_records';
import { mergePendingApprovals } from '../conversation/approvals/approval_decisions';
import { getPendingApprovals, getSessionHistory } from '../data/session_operations';
import { listTeamAgentSessions } from '../data/team_operations';
import { foldLateResults } from '../messages/history/late_results';
import { mapSessionHistoryToMessages } from '../messages/history/session_history';
import type { ChatMessage } from '../messages/records/chat_message';
import {
  isAnswer,
  isDraftOrStreaming,
  isOfUser,
  isSteer,
  type Messages,
  messageText,
} from '../messages/records/message_reading';
import { keepSameMessages } from '../messages/records/share_unchanged';
import type { pendingSteerStore } from '../stores/pending_steer_store';
import { inLocale } from '../texts/bilingual_text';
import {
  type GroupState,
  isProvisional,
  leadOf,
  type OwnerKey,
  PRINCIPAL,
  type TurnStatus,
} from './group_state';
import type { LeadChoice } from './lead_choice';
import type { MemberAgents } from './member_agents';
import { computeContextUsage } from './merge/context_usage';
import { countTurnSteerSplits, liveSegmentOrdinal } from './merge/live_segments';
import { isLocalUserMessage } from './merge/local_user_message';
import { mergeHistoryWithLive } from './merge/merge_history';
import { isSupersededBy } from './merge/message_copies';
import { settledSteerIds } from './merge/settled_messages';
import type { ModelCapacities } from './model_capacities';
import type { Publisher } from './publisher';

/**
 * Used when a cursor is given and the request names no limit of its own.
 */
const EARLIER_PAGE_SIZE = 40;
/**
 * Enough for a session that already holds messages; pullHistoryPage asks again with the larger
 * size if these 8 don't reach back to them.
 */
const TAIL_PAGE_SIZE = 8;
const FIRST_TAIL_PAGE_SIZE = 16;
/**
 * Counted from the last stored page of the same session, in milliseconds.
 */
const HISTORY_PULL_THROTTLE_MS = 500;
export const HISTORY_STALE_MS = 8000;

/** A session whose history is read; the member's agent is its project. */
export interface SessionPullJob {
  ownerKey: OwnerKey;
  sessionId: string;
  agentId: string;
  /**
   * With 'running', a read of the end also asks for pending approvals. It is stored with the page
   * and later decides which live messages stay.
   */
  status: TurnStatus;
}

interface HistoryPageRequest extends SessionPullJob {
  /** Asked before the reading and after it. */
  isValid(): boolean;
  /**
   * Absent for the end of the conversation; present for the page that lies before this cursor.
   */
  beforeCursor?: string;
  limit?: number;
}

interface Services {
  state: GroupState;
  choice: LeadChoice;
  agents: MemberAgents;
  publisher: Publisher;
  capacities: ModelCapacities;
  steers: typeof pendingSteerStore;
}

/** The finished answers of the turn since the user last said something in it. */
function finalTurnReplies(history: Messages, turnId: string): Messages {
  const isOfTurn = (message: ChatMessage) => message.turnId === turnId;
  // A steer without a turn id counts as the user's word too, since it can't be ruled out of this
  // turn. Without any such message the index is -1, and the slice below starts at 0 and covers the
  // whole history.
  const lastWord = history.findLastIndex(
    (message) => isOfUser(message) && (isOfTurn(message) || (isSteer(message) && !message.turnId)),
  );
  return history
    .slice(lastWord + 1)
    .filter((message) => isAnswer(message) && isOfTurn(message) && !isDraftOrStreaming(message));
}

/** Whether a live message still has something to tell beside the history. */
function isStillLive(
  message: ChatMessage,
  history: Messages,
  status: TurnStatus,
  settled: ReadonlyMap<string, string>,
) {
  // What the user said stays until settledSteerIds has matched it; the turn checks below are for
  // other messages.
  if (isLocalUserMessage(message) || isSteer(message)) return !settled.has(message.id);
  const turnId = message.turnId || '';
  const stored = turnId ? history.filter((other) => other.turnId === turnId) : [];
  const ordinal = liveSegmentOrdinal(message.id, turnId);
  if (ordinal !== null) {
    // A segment is dropped only if its number is below both counts. With 2 splits and 1 answer
    // before the steers, segment 0 goes, while segment 1 passes on to the checks below.
    const { splits, preSteerAssistantCount } = countTurnSteerSplits(history, turnId);
    if (ordinal < splits && ordinal < preSteerAssistantCount) return false;
  }
  const last = stored.at(-1);
  // The history ends this turn with the user's word or an unfinished answer, so the live message
  // may hold what comes after it.
  if (last && (isOfUser(last) || (isAnswer(last) && isDraftOrStreaming(last)))) return true;
  // A streaming message outlasts at most one finished reply, and only if that reply doesn't
  // supersede it. With two or more replies the checks below decide.
  if (message.status === 'streaming') {
    const replies = turnId ? finalTurnReplies(history, turnId) : [];
    if (replies.length <= 1 && !replies.some((reply) => isSupersededBy(message, reply))) return true;
  }
  if (stored.some((other) => isAnswer(other) && !isDraftOrStreaming(other))) return false;
  if (status !== 'running' && message.parts.length === 0) return false;
  // With a turn id, the message stays only if nothing of that turn is stored; without one, only if
  // its own id isn't stored.
  return turnId ? stored.length === 0 : !history.some(({ id }) => id === message.id);
}

/** Reads what the daemon has stored of the conversations, page by page, and keeps it current. */
export function createHistoryReader({ state, choice, agents, publisher, capacities, steers }: Services) {
  /** The one read of each session's end. */
  const requests = new Map<string, Promise<void>>();
  /** Sessions that are read again once their read has ended. */
  const wanted = new Set<string>();
  // At most one delayed read for each session; further requests within the delay rely on it.
  const timers = new Map<string, ReturnType<typeof setTimeout>>();
  // Groups being read ahead, so that overlapping calls don't read the same one twice.
  const prewarming = new Set<string>();

  /** The owner's agent, while the session belongs to the selected group. */
  function findJob(sessionId: string): SessionPullJob | null {
    const ownerKey = state.sessionKeys.get(sessionId);
    const agentId = ownerKey && state.memberOf(ownerKey)?.agentId;
    if (!ownerKey || !agentId || !state.isOfCurrentTeam(sessionId)) return null;
    // A session without a history counts as running, so its first read asks for pending approvals
    // as well.
    return { ownerKey, sessionId, agentId, status: state.histories.get(sessionId)?.status ?? 'running' };
  }

  /** For as long as the same group is selected. */
  function isValidHere(sessionId: string): () => boolean {
    // The generation is taken now and compared later: selecting another group and coming back
    // still makes an old read invalid.
    const { generation } = state;
    return () => state.generation === generation && state.isOfCurrentTeam(sessionId);
  }

  function updateContextStats({ ownerKey, agentId, sessionId }: SessionPullJob): void {
    const records = state.contextTurnsBySession.get(sessionId);
    // Figures of a session that isn't the owner's active one would overwrite those on the screen.
    if (!records || state.resolveActiveSessionId(ownerKey) !== sessionId) return;
    const owner = { agentId, sessionId, agent: state.profileOf(agentId) };
    const stats = computeContextUsage(records, owner, capacities.findCapacity);
    state.contextStatsByOwner.setKey(ownerKey, stats ?? undefined);
  }

  // Reads one page and stores it. Rejects when the history can't be read or its cursor is
  // unusable; the callers decide whether that is shown, logged or ignored.
  async function pullHistoryPage(request: HistoryPageRequest): Promise<void> {
    const { sessionId, agentId, beforeCursor, status, isValid } = request;
    if (isProvisional(sessionId) || !isValid()) return;
    const isHeld = state.historyOf(sessionId).length > 0;
    const tailSize = isHeld ? TAIL_PAGE_SIZE : FIRST_TAIL_PAGE_SIZE;
    const limit = request.limit ?? (beforeCursor ? EARLIER_PAGE_SIZE : tailSize);
    // Approvals matter only at the end of a running turn. If they can't be read, the messages are
    // still stored, whereas a failed history read rejects the whole.
    const [page, approvals] = await Promise.all([
      getSessionHistory({ projectId: agentId, sessionId, limit, ...(beforeCursor && { beforeCursor }) }),
      !beforeCursor && status === 'running' ? getPendingApprovals(sessionId).catch(() => []) : [],
    ]);
    if (!page || !isValid()) return;
    const { messages: records = [], hasMore = false, nextCursor } = page;
    // Without a new cursor the next request for earlier messages would fetch the same page over
    // and over. Throwing here leaves the state untouched.
    if (hasMore && (!nextCursor || nextCursor === beforeCursor)) {
      throw new Error(
        inLocale({ zh: '会话历史分页游标无效', en: 'The conversation’s earlier messages can’t be read.' }),
      );
    }
    const messages = mapSessionHistoryToMessages(records, sessionId);
    // Looked up again after the wait, because another read or event may have changed the history
    // meanwhile.
    const held = state.historyOf(sessionId);
    const isOverlapping = messages.some(({ id }) => held.some((other) => other.id === id));
    // Eight new messages that touch none of the held ones may leave a gap between them. The read
    // is repeated once with 16; that limit no longer equals the tail size, so it can't repeat
    // further.
    if (!beforeCursor && limit === TAIL_PAGE_SIZE && held.length > 0 && hasMore && !isOverlapping) {
      return pullHistoryPage({ ...request, limit: FIRST_TAIL_PAGE_SIZE });
    }
    storePage(request, messages, approvals, { hasMore, beforeCursor: nextCursor ?? undefined });
    // A group read ahead keeps its stored page, but nothing of it is shown until the group is
    // selected.
    if (!state.isOfCurrentTeam(sessionId)) return;
    if (!beforeCursor && records.length > 0) noteTail(request, records);
    publisher.publishOwner(request.ownerKey);
  }

  // Keeps the records of the latest page, from which the context usage can be worked out again
  // later without another read.
  function noteTail(job: SessionPullJob, records: readonly JsonRecord[]): void {
    state.contextTurnsBySession.set(job.sessionId, records);
    updateContextStats(job);
  }

  // Joins a page to the held messages and replaces the session's entry as a whole, then settles
  // what depends on it: pending steers, pagination and live messages.
  function storePage(
    { sessionId, ownerKey, status, beforeCursor }: HistoryPageRequest,
    page: Messages,
    approvals: readonly PendingApproval[],
    end: { hasMore: boolean; beforeCursor?: string },
  ): void {
    const known = state.histories.get(sessionId);
    const held = known?.messages ?? [];
    // The end of the conversation was read anew meanwhile, and this page no longer joins it.
    if (beforeCursor && known?.beforeCursor !== beforeCursor) return;
    const pageIds = new Set(page.map(({ id }) => id));
    const joint = held.findIndex(({ id }) => pageIds.has(id));
    // Older messages remain in front of the page, so the known cursor, which lies before them,
    // must stay. If the page reaches the first held message or touches none, its own cursor holds.
    const isContinued = !beforeCursor && joint > 0;
    // Held a, b, c, d and a new end c, d, e: the joint is 2, and the result is a, b, c, d, e. With
    // no joint, -1 becomes 0 and the page replaces all that was held, so no gap is hidden. An
    // earlier page goes in front, without duplicates.
    const joined = beforeCursor
      ? [...page, ...held.filter(({ id }) => !pageIds.has(id))]
      : [...held.slice(0, Math.max(joint, 0)), ...page];
    state.histories.set(sessionId, {
      status,
      ...(isContinued ? { hasMore: known?.hasMore ?? false, beforeCursor: known?.beforeCursor } : end),
      loadingEarlier: !beforeCursor && (known?.loadingEarlier ?? false),
      messages: keepSameMessages(held, mergePendingApprovals(foldLateResults(joined), approvals, sessionId)),
    });
    // A steer that the history now contains is no longer pending. Those without a steer id can't
    // be matched here and are passed over.
    if (steers.getPendingSteers(sessionId).length > 0) {
      for (const steer of page.filter(isSteer)) {
        const { steerId } = steer;
        if (steerId) steers.consumePendingSteer({ sessionId, steerId, content: messageText(steer) });
      }
    }
    state.lastHistoryPullAt.set(sessionId, Date.now());
    state.syncOwnerPagination(ownerKey);
    // Must follow the storing above, since pruning compares the live messages with the stored
    // entry.
    const isPruned = prunePersistedLive(sessionId);
    if (isPruned || known?.status !== status) agents.projectAgents();
  }

  /** Drops the live messages that the history records by now; answers whether there were any. */
  function prunePersistedLive(sessionId: string): boolean {
    const live = state.liveOf(sessionId);
    const history = state.histories.get(sessionId);
    if (live.length === 0 || !history) return false;
    const { messages, status } = history;
    const settled = settledSteerIds(messages, live);
    const left = live.filter((message) => isStillLive(message, messages, status, settled));
    if (left.length === live.length) return false;
    // Called for what it reports through onSame; the merged list isn't used. It needs the full
    // live list, so it runs before setLive shortens it.
    mergeHistoryWithLive(messages, live, { inFlight: true, onSame: state.noteSameMessage });
    state.setLive(sessionId, left);
    return true;
  }

  /** Makes it the session's read; what asks for one meanwhile is served by the next. */
  function runRequest(sessionId: string, read: () => Promise<void>): Promise<void> {
    const release = () => {
      // The entry was dropped or replaced by a newer read, which now answers for the wanted
      // follow-up.
      if (requests.get(sessionId) !== own) return;
      requests.delete(sessionId);
      if (wanted.delete(sessionId)) void pullHistory(sessionId);
    };
    // The callback of finally runs later even if the read ends at once, so "own" is set and
    // registered by the time release compares it.
    const own = read().finally(release);
    requests.set(sessionId, own);
    return own;
  }

  function clearHistoryPullTimer(sessionId: string): void {
    clearTimeout(timers.get(sessionId));
    timers.delete(sessionId);
  }

  /** Reads the end of the conversation now, or right after the read that is under way. Never fails. */
  async function pullHistory(sessionId: string): Promise<void> {
    clearHistoryPullTimer(sessionId);
    const job = findJob(sessionId);
    if (!job) return;
    const running = requests.get(sessionId);
    // The running read may have missed the latest messages, so release starts another one. The
    // promise returned here covers only the running read.
    if (running) wanted.add(sessionId);
    const read = () => pullHistoryPage({ ...job, isValid: isValidHere(sessionId) });
    await (running ?? runRequest(sessionId, read)).catch(warnOfFailure);
  }

  // Tries the lead's conversations until one has messages, starting with the remembered one, then
  // from the latest to the oldest.
  async function readFirstOf(spaceId: string, team: Team, isCurrent: () => boolean): Promise<void> {
    const lead = leadOf(team);
    if (!lead?.agentId) return;
    const listed = await listTeamAgentSessions(team.id, lead.agentId).catch(() => []);
    // What this window has noted for the group goes before the stored choice.
    const remembered =
      state.teamOwnerSessions.get(team.id)?.get(PRINCIPAL) ?? choice.readConversationOverride(team);
    // Sessions listed without a member are taken as the lead's.
    const conversations = listed
      .filter(({ role, memberId }) => role === 'main' && (!memberId || memberId === lead.id))
      .map(({ sessionId }) => sessionId);
    // The latest comes last.
    for (const sessionId of new Set([...(remembered ? [remembered] : []), ...conversations.toReversed()])) {
      if (!isCurrent()) return;
      // The owner is set before the read, whose validity check asks which group the session
      // belongs to.
      state.setOwner(sessionId, PRINCIPAL, team.id);
      state.recordActiveSessionOwner(team.id, PRINCIPAL, sessionId);
      if (state.historyOf(sessionId).length > 0) return;
      await pullHistoryPage({
        ownerKey: PRINCIPAL,
        sessionId,
        agentId: lead.agentId,
        status: 'complete',
        limit: FIRST_TAIL_PAGE_SIZE,
        // Bound to the space and not to the generation: a page already asked for is still worth
        // keeping when the user selects another group of the same space.
        isValid: () => state.spaceId === spaceId && state.sessionTeams.get(sessionId) === team.id,
      });
      if (state.historyOf(sessionId).length > 0) return;
    }
  }

  return {
    pullHistory,
    updateContextStats,
    prunePersistedLive,
    clearHistoryPullTimer,

    /** The read of the session that is under way, if any. */
    findRequest: (sessionId: string): Promise<void> | undefined => requests.get(sessionId),

    // Unlike pullHistory, this starts at once even if a read is under way, takes its place as the
    // session's read, and passes failures on to the caller.
    pullJob: (job: SessionPullJob): Promise<void> =>
      runRequest(job.sessionId, () => pullHistoryPage({ ...job, isValid: isValidHere(job.sessionId) })),

    scheduleThrottledHistoryPull(sessionId: string): void {
      // Sessions without a known owner aren't read.
      if (!state.sessionKeys.has(sessionId)) return;
      if (requests.has(sessionId)) {
        wanted.add(sessionId);
        return;
      }
      const lastPullAt = state.lastHistoryPullAt.get(sessionId) ?? Number.NEGATIVE_INFINITY;
      // Last read at 1000 and now 1200 gives 1000 + 500 - 1200 = 300 milliseconds to wait. A
      // session never read gives minus infinity and is read at once.
      const delay = lastPullAt + HISTORY_PULL_THROTTLE_MS - Date.now();
      if (delay <= 0) void pullHistory(sessionId);
      else if (!timers.has(sessionId)) {
        timers.set(
          sessionId,
          setTimeout(() => pullHistory(sessionId), delay),
        );
      }
    },

    // A session never read counts as stale whatever the age; an empty id never does.
    sessionHistoryStale(sessionId: string, age = HISTORY_STALE_MS): boolean {
      const lastPullAt = state.lastHistoryPullAt.get(sessionId) ?? Number.NEGATIVE_INFINITY;
      return sessionId !== '' && Date.now() - lastPullAt >= age;
    },

    /** Reads the page before the owner's oldest message; rejects when that fails. */
    async loadEarlierHistory(ownerKey: OwnerKey): Promise<void> {
      const sessionId = state.activeSessionIdFor(ownerKey);
      const history = sessionId && state.histories.get(sessionId);
      const job = sessionId && findJob(sessionId);
      // A second call while a page is loading ends here, as does one at the very beginning of the
      // conversation.
      if (!history || !job || !history.hasMore || history.loadingEarlier || !history.beforeCursor) return;
      const isCurrent = state.watch();
      const setLoading = (loadingEarlier: boolean) => {
        // Taken afresh each time, because storePage puts a new entry in the map while the page
        // loads.
        const known = state.histories.get(sessionId);
        if (known) state.histories.set(sessionId, { ...known, loadingEarlier });
        state.syncOwnerPagination(ownerKey);
      };
      setLoading(true);
      try {
        const { beforeCursor } = history;
        await pullHistoryPage({ ...job, beforeCursor, isValid: isValidHere(sessionId) });
      } finally {
        // Also needed when the read failed or its page was dropped, or the flag would block
        // further loading. After a change of group the shown pagination is no longer this owner's.
        if (isCurrent()) setLoading(false);
      }
    },

    /** Reads a member's conversation when it is opened for the first time. */
    async ensureMemberHistory(memberId: string): Promise<void> {
      const sessionId = state.activeSessionByOwner.get(memberId);
      const job = sessionId && findJob(sessionId);
      if (!job) return;
      if (state.historyOf(sessionId).length > 0) {
        // The messages were stored without being shown, for example when read ahead.
        if (!state.agentMessages.get()[memberId]?.length) publisher.publishOwner(memberId);
        return;
      }
      // Replaces the 'running' that findJob assumes for an unknown session, so opening a quiet
      // conversation doesn't ask for approvals.
      const status = state.histories.get(sessionId)?.status ?? 'complete';
      const read = () => pullHistoryPage({ ...job, status, isValid: isValidHere(sessionId) });
      // Joins a read that is under way instead of queueing another, since any read of the end will
      // do here.
      await (requests.get(sessionId) ?? runRequest(sessionId, read)).catch(warnOfFailure);
    },

    /** Reads ahead what the groups will show first. */
    async prewarmTopTeamsPrincipalHistory(spaceId: string, teams: readonly Team[]): Promise<void> {
      const { generation } = state;
      const isCurrent = () => state.generation === generation && state.spaceId === spaceId;
      // One group after the other, so that a change of selection stops the rest.
      for (const team of teams) {
        if (!isCurrent()) return;
        if (team.id === state.team?.id || prewarming.has(team.id)) continue;
        prewarming.add(team.id);
        // The group is read again when it is opened.
        await readFirstOf(spaceId, team, isCurrent).catch(() => {});
        prewarming.delete(team.id);
      }
    },

    /** What is under way belongs to what was selected before. */
    dropRequests(): void {
      // The reads themselves go on, but release no longer finds them registered and starts no
      // follow-up; their validity checks decide about the answers.
      requests.clear();
      wanted.clear();
      for (const sessionId of timers.keys()) clearHistoryPullTimer(sessionId);
    },

    // For a single session: removes its read, its follow-up and its timer, but leaves the stored
    // history alone.
    dropSession(sessionId: string): void {
      requests.delete(sessionId);
      wanted.delete(sessionId);
      clearHistoryPullTimer(sessionId);
    },
  };
}

/** What is shown stays as it is; the next event or reading repairs it. */
function warnOfFailure(error: unknown): void {
  // In Chinese, as the log has always had it.
  console.warn('拉取会话历史失败:', error);
}

export type HistoryReader = ReturnType<typeof createHistoryReader>;
