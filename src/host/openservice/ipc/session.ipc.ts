/*
 * Connects the session channels of the bridge to methods of the daemon. Most handlers narrow an
 * untyped payload, call the daemon over the binding they are handed, and shape what comes back
 * before returning it. Plain reads go through `readWithReconnect`, creating, clearing and
 * approving go through `daemonCall`, and starting, stopping or steering a chat asks the binding
 * for a connected channel. Stopping relies on state shared through the binding: it looks the
 * request id up in `activeChatStreams` to choose how to stop.
 */
import { sessionBridge } from '../../../shared/api/bridge/session.bridge';
import { messageOf } from '../../../shared/api/failure';
import { isRecord, listOf, recordOf, recordsOf } from '../../../shared/api/json_record';
import { optionalTrimmed } from '../../../shared/api/json_value';
import { RELAYED_REQUEST_PREFIX } from '../../../shared/api/sessions/types';
import { chatLane } from '../../bizservice/chat_stream/stream_lane';
import { createChatStreamObserver } from '../../bizservice/chat_stream/stream_relay';
import { startChatStream } from '../../bizservice/chat_stream/stream_start';
import { handleChatStopInternal } from '../../bizservice/chat_stream/stream_stop';
import { createStreamRecord } from '../../domainservice/stream/active_stream_registry';
import { normalizeHistory } from '../dto/normalized_answers.dto';
import { requireText } from '../dto/request_checks';
import { startChatBody } from '../dto/start_chat.dto';
import { checkSteerInput } from '../dto/steer_chat.dto';
import { daemonCall, stopTurn } from './daemon_call';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';

const HISTORY_DEFAULT_LIMIT = 40;
const HISTORY_MAX_LIMIT = 100;
/**
 * The bound is inclusive, so a read of exactly 2000 ms is logged as slow.
 */
const SLOW_READ_MS = 2000;

/** Sessions, their chats, and the approvals that their turns wait for. */
export function registerSessionIpc({ gate, rpc }: { gate: IpcGate; rpc: DaemonRpc }): void {
  const call = daemonCall(rpc);

  gate.handle(sessionBridge.createSession, async (binding, payload) =>
    recordOf(await call(binding, 'CreateSessionAsync', { projectId: requireText(payload, 'projectId') })),
  );

  gate.handle(sessionBridge.listSessions, async (binding, payload) => {
    // This runs outside `timedRead`, so a payload without a project id fails without a log line or
    // a call to the daemon.
    const projectId = requireText(payload, 'projectId');
    const sessions = await timedRead(
      sessionBridge.listSessions.channel,
      `projectId=${recordOf(payload).projectId}`,
      () => rpc.readWithReconnect(binding, 'ListSessionsAsync', { projectId }),
      (answer) => `count=${listOf(answer).length}`,
    );
    return recordsOf(sessions);
  });

  gate.handle(sessionBridge.getSessionHistory, async (binding, payload) => {
    // The scope holds the checked ids for the daemon. The ids taken from the payload below serve
    // only the log line, and `limit` and `beforeCursor` are narrowed while the request is built.
    const scope = sessionScope(payload);
    const { sessionId, projectId, limit, beforeCursor } = recordOf(payload);
    const page = await timedRead(
      sessionBridge.getSessionHistory.channel,
      `projectId=${projectId}, sessionId=${sessionId}`,
      () =>
        rpc.readWithReconnect(binding, 'GetSessionHistoryAsync', {
          ...scope,
          limit: historyLimit(limit),
          beforeCursor: typeof beforeCursor === 'string' ? beforeCursor : undefined,
        }),
      (answer) => `messageCount=${listOf(recordOf(answer).messages).length}`,
    );
    return normalizeHistory(page);
  });

  gate.handle(sessionBridge.clearSessionContext, async (binding, payload) =>
    recordOf(await call(binding, 'ClearSessionContextAsync', sessionScope(payload))),
  );

  gate.handle(sessionBridge.startChat, async (binding, payload) => {
    const body = startChatBody(payload);
    // One record is shared by the observer and the stream start, so it has to exist before either
    // is set up.
    const record = createStreamRecord(body);
    await startChatStream(
      chatLane,
      binding,
      record,
      createChatStreamObserver(chatLane, binding, record),
      async () => {
        // Connecting happens inside the callback, so `startChatStream` decides when it runs and
        // receives its failure. The stream itself opens only once the returned function is given
        // its handlers.
        const channel = await binding.connection.ensureConnected();
        return (handlers) => channel.openStream('StreamChatAsync', body).subscribe(handlers);
      },
    );
  });

  gate.handle(sessionBridge.stopChat, async (binding, requestId) => {
    // An id that is not text ends the request quietly, with no error and no connection.
    if (typeof requestId !== 'string') return;
    // The connection is asked for only when a stop is really sent, so an id that matches neither
    // branch below never causes one.
    const stop = async (target: object) => stopTurn(await binding.connection.ensureConnected(), target);

    const record = binding.activeChatStreams.get(requestId);
    if (record) {
      const { sessionId, projectId } = record;
      await handleChatStopInternal(chatLane, binding, record, async () => {
        const { outcome, stopped } = await stop({ sessionId, projectId, requestId });
        // A textual outcome wins. Without one, `{ stopped: true }` becomes 'stopped' and anything
        // else, such as `{}`, becomes 'already_completed'.
        return typeof outcome === 'string' ? outcome : stopped === true ? 'stopped' : 'already_completed';
      });
    } else if (requestId.startsWith(RELAYED_REQUEST_PREFIX)) {
      // A relayed id has no local record, so the session id is read from the id itself: the prefix
      // followed by ' s1 ' stops session 's1'. The prefix alone names no session and sends
      // nothing.
      const sessionId = requestId.slice(RELAYED_REQUEST_PREFIX.length).trim();
      if (sessionId !== '') await stop({ sessionId });
    }
  });

  gate.handle(sessionBridge.steerChat, async (binding, payload) => {
    // The input is checked before connecting, so a refused steer never touches the connection.
    const { input, projectId, body } = checkSteerInput(payload);
    const channel = await binding.connection.ensureConnected();
    // The fields written after `...body` replace fields of the same name in it, even when their
    // value is undefined. An optional text that is null after trimming is passed as undefined.
    return recordOf(
      await channel.invoke('SteerChatAsync', {
        ...body,
        projectId,
        spaceId: optionalTrimmed(input.spaceId) ?? undefined,
        workspaceRoot: optionalTrimmed(input.workspaceRoot) ?? undefined,
        sharedAssetRoot: optionalTrimmed(input.sharedAssetRoot) ?? undefined,
        teamId: optionalTrimmed(input.teamId) ?? undefined,
      }),
    );
  });

  gate.handle(sessionBridge.getCurrentTurnContext, async (binding, payload) => {
    const sessionId = sessionIdOf(payload);
    // Without a usable id the answer is null and the daemon is not asked.
    if (sessionId === null) return null;
    const context = await rpc.readWithReconnect(binding, 'GetCurrentTurnContextAsync', { sessionId });
    return isRecord(context) ? context : null;
  });

  gate.handle(sessionBridge.getPendingApprovals, async (binding, payload) => {
    // Here a missing session id is allowed: the daemon is then asked with an empty object instead
    // of a session.
    const sessionId = sessionIdOf(payload);
    const answer = await rpc.readWithReconnect(
      binding,
      'GetPendingApprovalsAsync',
      sessionId === null ? {} : { sessionId },
    );
    const { items, approvals } = recordOf(answer);
    // The list may be the answer itself or sit under `items` or `approvals`, and the first array
    // in that order wins even when empty: `{ items: [], approvals: [a] }` gives no approvals.
    // Entries that are not records are dropped.
    return ([answer, items, approvals].find(Array.isArray) ?? []).filter(isRecord);
  });

  gate.handle(sessionBridge.resolveApproval, async (binding, payload) =>
    recordOf(await call(binding, 'ResolveApprovalAsync', approvalBody(payload))),
  );
}

function sessionScope(payload: unknown) {
  return { sessionId: requireText(payload, 'sessionId'), projectId: requireText(payload, 'projectId') };
}

/** A session id comes bare or in a record. */
function sessionIdOf(payload: unknown): string | null {
  return optionalTrimmed(isRecord(payload) ? payload.sessionId : payload);
}

function historyLimit(limit: unknown): number {
  // NaN, infinity, zero, negative numbers and numeric text such as '20' all fall back to 40, while
  // a usable 250 is cut to 100.
  const isUsable = typeof limit === 'number' && Number.isFinite(limit) && limit > 0;
  return Math.min(isUsable ? limit : HISTORY_DEFAULT_LIMIT, HISTORY_MAX_LIMIT);
}

function approvalBody(payload: unknown) {
  const input = recordOf(payload);
  const approvalId = optionalTrimmed(input.approvalId) ?? undefined;
  const callId = optionalTrimmed(input.callId) ?? undefined;
  // Either id is enough to name the approval, but blank ones count as missing.
  if (!approvalId && !callId) throw new Error('Invalid or missing approvalId / callId');
  const isNamed = input.decision === 'approved' || input.decision === 'denied';
  // A recognised `decision` takes precedence over the flag. Otherwise only a literal true
  // approves, so `{ approved: 'true' }` or an empty answer is sent as 'denied'.
  const decision = isNamed ? input.decision : input.approved === true ? 'approved' : 'denied';
  return {
    approvalId,
    callId,
    decision,
    // Two answers that differ are no consent.
    approved: decision === 'approved' && input.approved !== false,
    reason: optionalTrimmed(input.reason) ?? undefined,
  };
}

/** Reads, and leaves a line in the log when that was slow or failed. */
async function timedRead(
  channel: string,
  subject: string,
  read: () => Promise<unknown>,
  describe: (answer: unknown) => string,
): Promise<unknown> {
  // The monotonic clock keeps the duration right even if the system time is changed during the
  // read.
  const startedAt = performance.now();
  const elapsed = () => Math.round(performance.now() - startedAt);
  try {
    const answer = await read();
    // The time is taken before `describe` runs, so only the read is measured, and a quick read
    // never pays for the description.
    const duration = elapsed();
    if (duration >= SLOW_READ_MS) {
      // `describe` runs inside the try and must accept any answer: if it threw, a read that
      // succeeded would be logged as failed and rejected.
      console.warn(`[IPC:${channel}] SLOW ${subject}, ${describe(answer)}, duration=${duration}ms`);
    }
    return answer;
  } catch (error) {
    console.error(`[IPC:${channel}] FAIL ${subject}, duration=${elapsed()}ms, err=${messageOf(error)}`);
    // The log line does not replace the failure, which still reaches the caller unchanged.
    throw error;
  }
}
