/*
 * Answers the page's requests for the assistant's sessions, history and chats by calling the
 * daemon. History, start and steer first check that the session belongs to the assistant, against
 * a set of ids shared by all handlers of one registration. Listing replaces that set and creating
 * adds to it. A stop looks among the window's active streams first and needs the session check
 * only when it finds none there.
 */
import { assistantBridge } from '../../../shared/api/bridge/assistant.bridge';
import { recordOf } from '../../../shared/api/json_record';
import { optionalTrimmed } from '../../../shared/api/json_value';
import { ASSISTANT_PROJECT_ID, type StopAssistantChatResult } from '../../../shared/api/sessions/types';
import { mapHistory } from '../../bizservice/assistant/assistant_history';
import { mapSessionSummaries, mapSessionSummary } from '../../bizservice/assistant/assistant_sessions';
import { assistantLane } from '../../bizservice/chat_stream/stream_lane';
import { createChatStreamObserver } from '../../bizservice/chat_stream/stream_relay';
import { startChatStream } from '../../bizservice/chat_stream/stream_start';
import { handleChatStopInternal } from '../../bizservice/chat_stream/stream_stop';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import { requestTexts } from '../../common/texts/request_texts';
import type { ActiveStreamRecord } from '../../domainservice/stream/active_stream_record';
import { createStreamRecord } from '../../domainservice/stream/active_stream_registry';
import { startAssistantChatBody, stopAssistantChatIds } from '../dto/assistant_chat.dto';
import { checkSteerInput } from '../dto/steer_chat.dto';
import { daemonCall, stopTurn } from './daemon_call';
import type { IpcGate } from './gate';
import type { DaemonRpc } from './handler_ports';

/** The sessions and chats of the built-in assistant. */
export function registerAssistantIpc({ gate, rpc }: { gate: IpcGate; rpc: DaemonRpc }): void {
  const call = daemonCall(rpc);
  /** The assistant's sessions as last listed, and those created since. */
  let knownSessions = new Set<string>();
  // Serves the page's own list request as well as the ownership check, so each listing the page
  // asks for also renews the known ids.
  const listSessions = async (binding: WindowBinding) => {
    const sessions = mapSessionSummaries(
      await rpc.readWithReconnect(binding, 'ListSessionsAsync', { projectId: ASSISTANT_PROJECT_ID }),
    );
    // Replaced rather than merged, so that a session which is no longer listed stops being known.
    knownSessions = new Set(sessions.map(({ sessionId }) => sessionId));
    return sessions;
  };
  /** Answers the trimmed id of a session that is the assistant's, and refuses any other. */
  const ownedAssistantSession = async (binding: WindowBinding, value: unknown): Promise<string> => {
    const sessionId = optionalTrimmed(value);
    if (sessionId === null) throw new Error('Invalid or missing sessionId');
    // An unknown id costs one listing, and a second miss is final. A known id costs no call to the
    // daemon.
    if (!knownSessions.has(sessionId)) await listSessions(binding);
    if (!knownSessions.has(sessionId)) throw new Error(`Assistant session not found: ${sessionId}`);
    return sessionId;
  };

  gate.handle(assistantBridge.createAssistantSession, async (binding) => {
    const session = mapSessionSummary(
      await call(binding, 'CreateSessionAsync', {
        projectId: ASSISTANT_PROJECT_ID,
        title: requestTexts().assistantSession,
      }),
    );
    // Nothing is mapped when the daemon answers with, say, an archived session. Throwing here
    // keeps such an id out of the known ones.
    if (!session) throw new Error('CreateSession did not return an assistant session.');
    // Lets a chat start in the new session without another listing.
    knownSessions.add(session.sessionId);
    return session;
  });

  gate.handle(assistantBridge.listAssistantSessions, listSessions);

  gate.handle(assistantBridge.getAssistantHistory, async (binding, payload) => {
    const sessionId = await ownedAssistantSession(binding, recordOf(payload).sessionId);
    const scope = { sessionId, projectId: ASSISTANT_PROJECT_ID };
    return mapHistory(sessionId, await rpc.readWithReconnect(binding, 'GetSessionHistoryAsync', scope));
  });

  gate.handle(assistantBridge.startAssistantChat, async (binding, payload) => {
    const body = startAssistantChatBody(payload);
    // Has to come before the record is created, so that a refused session leaves no trace of a
    // stream. The returned id isn't needed, as the body already holds it trimmed.
    await ownedAssistantSession(binding, body.sessionId);
    const { requestId, sessionId } = body;
    const record = createStreamRecord({ requestId, sessionId });
    await startChatStream(
      assistantLane,
      binding,
      record,
      createChatStreamObserver(assistantLane, binding, record),
      async () => {
        // The hub is required first; only then is there a function that opens the stream with the
        // relay's handlers.
        await rpc.requireHub(binding);
        return (handlers) => rpc.openMainStream(binding, 'StreamChatAsync', body, handlers);
      },
    );
  });

  gate.handle(
    assistantBridge.stopAssistantChat,
    async (binding, payload): Promise<StopAssistantChatResult> => {
      const given = stopAssistantChatIds(payload);
      const record = findStream(binding, given);
      // An empty request id counts as none, hence no ??. With { requestId: '', sessionId: 's' }
      // the id comes from the stream running in 's'. Where neither gives one, the request is
      // refused before the daemon is asked.
      const requestId = given.requestId || record?.requestId;
      if (!requestId) throw new Error('Invalid StopAssistantChatInput');
      // The session of a running chat was found to be the assistant's when the chat began.
      const sessionId = record?.sessionId ?? (await ownedAssistantSession(binding, given.sessionId));

      // Kept as a function because with a running stream it is handed to the stop handler, which
      // also ends that stream for the page; without one it is called directly.
      const stop = async () => {
        const { success } = await stopTurn(await rpc.requireHub(binding), { sessionId });
        // Anything but a literal true, a missing member included, counts as not found.
        return success === true ? 'stopped' : 'not_found';
      };
      const outcome = record
        ? await handleChatStopInternal(assistantLane, binding, record, stop)
        : await stop();
      // The ids of the stream that was found win over those given. If 'x' is asked for in session
      // 's' while 'r' runs there, the answer names 'r'.
      return {
        sessionId: record?.sessionId ?? sessionId,
        requestId: record?.requestId ?? requestId,
        stopped: outcome !== 'not_found',
        outcome,
      };
    },
  );

  gate.handle(assistantBridge.steerAssistantChat, async (binding, payload) => {
    const { input, projectId, body } = checkSteerInput(payload);
    await ownedAssistantSession(binding, body.sessionId);
    // Project and space are set after the spread, so they override what the body holds under those
    // names. A blank or missing space becomes the assistant's id, just as an empty project does.
    return recordOf(
      await call(binding, 'SteerChatAsync', {
        ...body,
        projectId: projectId || ASSISTANT_PROJECT_ID,
        spaceId: optionalTrimmed(input.spaceId) ?? ASSISTANT_PROJECT_ID,
      }),
    );
  });
}

/** The stream of the request, or else the first of the session. */
function findStream(
  { activeAssistantChatStreams: streams }: WindowBinding,
  { requestId, sessionId }: { requestId: string; sessionId: string },
): ActiveStreamRecord | undefined {
  // An exact request id wins even if the session given differs. Otherwise the streams are searched
  // in the order in which they were added.
  return streams.get(requestId) ?? [...streams.values()].find((record) => record.sessionId === sessionId);
}
