/*
 * Merges the stored history with the live messages of each owner and puts the result into the
 * state's message store. Requests gather in a set of owners, and a frame or a timer, whichever
 * fires first, publishes them together; a flush does so at once. For an owner, the sessions are
 * picked, merged one by one, sorted, rid of repeated ids and enriched.
 */
import { isAnswer, type Messages } from '../messages/records/message_reading';
import { keepSameMessages } from '../messages/records/share_unchanged';
import { type GroupState, type OwnerKey, PRINCIPAL } from './group_state';
import type { LeadChoice } from './lead_choice';
import { mergeHistoryWithLive, sortMessagesBySeq } from './merge/merge_history';
import { hasUnsettledLocalSteer } from './merge/settled_messages';
import { withTurnNotices } from './merge/turn_notices';
import type { MessageEnrichment } from './message_enrichment';

/** A hidden window draws no frames. */
const PUBLISH_FALLBACK_MS = 100;

export interface Frames {
  request(callback: () => void): number;
  cancel(frame: number): void;
}

interface Services {
  state: GroupState;
  choice: LeadChoice;
  enrich: MessageEnrichment;
  frames: Frames;
}

/** Shows the merged conversations, at most once a frame while answers stream in. */
export function createPublisher({ state, choice, enrich, frames }: Services) {
  const pending = new Set<OwnerKey>();
  // Frame and timer are armed and cancelled together; null means that the next request has to arm
  // them.
  let scheduled: { frame: number; timer: ReturnType<typeof setTimeout> } | null = null;

  function cancelScheduledPublish(): void {
    if (!scheduled) return;
    frames.cancel(scheduled.frame);
    clearTimeout(scheduled.timer);
    scheduled = null;
  }

  function runPendingPublishes(): void {
    // Only one of the two has fired, or neither on a flush; what is still armed would start
    // another run.
    cancelScheduledPublish();
    const owners = [...pending];
    // Emptied before the loop, so an owner scheduled while publishing stays in the set for a new
    // frame.
    pending.clear();
    for (const ownerKey of owners) publishOwner(ownerKey);
  }

  function mergeSession(sessionId: string): Messages {
    const history = state.historyOf(sessionId);
    const live = state.liveOf(sessionId);
    const turnIds = new Set(history.flatMap(({ turnId }) => turnId || []));
    // One sign is enough: if the history holds turns a and b, a live message of turn c puts the
    // session in flight.
    const inFlight =
      state.histories.get(sessionId)?.status === 'running' ||
      live.some(({ status, turnId }) => status === 'streaming' || (turnId && !turnIds.has(turnId))) ||
      hasUnsettledLocalSteer(live, history);
    const shown = state.brokenTurns.has(sessionId) ? withoutBrokenAnswers(sessionId, live, history) : live;
    const merged = mergeHistoryWithLive(history, shown, { inFlight, onSame: state.noteSameMessage });
    return withTurnNotices(merged, state.notices.get(sessionId) ?? []);
  }

  /** An answer of which a part got lost gives way to the history's copy as soon as there is one. */
  function withoutBrokenAnswers(sessionId: string, live: Messages, history: Messages): Messages {
    const turnId = state.brokenTurns.get(sessionId);
    // Until the history has an answer of that turn, the incomplete one stays, so that there is
    // something to show.
    const isStored = history.some((message) => isAnswer(message) && message.turnId === turnId);
    return isStored ? live.filter((message) => !isAnswer(message) || message.turnId !== turnId) : live;
  }

  /** The conversation that was chosen for the lead, or the one that has something to show. */
  function chooseLeadSession(): string | null {
    const chosen = choice.readConversationOverride();
    const active = state.activeSessionByOwner.get(PRINCIPAL);
    const isOvertaken =
      chosen !== null &&
      active !== undefined &&
      active !== chosen &&
      !state.explicitNewConversations.has(chosen) &&
      // What was never read isn't empty.
      state.histories.get(chosen)?.messages.length === 0 &&
      state.historyOf(active).length > 0;
    if (!isOvertaken) return chosen;
    // Stored, so that the next call finds the chosen session equal to the active one and keeps it.
    choice.writeConversationOverride(active);
    return active;
  }

  function publishOwner(ownerKey: OwnerKey): void {
    const chosen = ownerKey === PRINCIPAL ? chooseLeadSession() : null;
    // A chosen session stands alone for the lead; without one, all sessions of the owner in this
    // team flow into one list.
    const sessionIds = [...state.sessionKeys]
      .filter(([id, key]) => key === ownerKey && !state.isOfOtherTeam(id) && (!chosen || id === chosen))
      .map(([id]) => id);
    // Where sessions share a message id, the first in sorted order wins.
    const seen = new Set<string>();
    const merged = sortMessagesBySeq(sessionIds.flatMap(mergeSession)).filter(({ id }) => {
      const isFirst = !seen.has(id);
      seen.add(id);
      return isFirst;
    });
    const known = state.agentMessages.get()[ownerKey];
    const messages = keepSameMessages(known ?? [], enrich(merged, ownerKey === PRINCIPAL));
    // Identity decides: an unchanged list isn't written again, while an owner without an entry
    // gets one even if the list is empty.
    if (messages !== known) state.agentMessages.setKey(ownerKey, messages);
    state.syncOwnerPagination(ownerKey);
  }

  return {
    publishOwner,
    cancelScheduledPublish,

    schedulePublishOwner(ownerKey: OwnerKey): void {
      pending.add(ownerKey);
      // While one is armed, further requests only add their owner: ten before the frame make one
      // run.
      scheduled ??= {
        frame: frames.request(runPendingPublishes),
        timer: setTimeout(runPendingPublishes, PUBLISH_FALLBACK_MS),
      };
    },

    /** Also publishes what waits for the next frame. */
    flushPublishOwner(ownerKey: OwnerKey): void {
      pending.add(ownerKey);
      runPendingPublishes();
    },

    /** Drops what waits: it belongs to a group that is no longer shown. */
    dropPendingPublishes(): void {
      cancelScheduledPublish();
      pending.clear();
    },
  };
}

export type Publisher = ReturnType<typeof createPublisher>;
