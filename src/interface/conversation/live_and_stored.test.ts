/*
 * Holds turns with a daemon started for these tests and reads each turn twice: from the frames as
 * they stream in, and from the session's history once the stream has ended. The first test spells
 * out the live message field by field; the table of cases after it reduces both readings to what a
 * user sees and expects them to be equal. The tests share one daemon and one client, but
 * `converse` creates a new session on each call, so turns that run at the same time stay apart.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { DaemonClient } from '../../daemon/testing/daemon_client';
import { startDaemon, type TestDaemon } from '../../daemon/testing/start_daemon';
import { type JsonRecord, recordsOf } from '../../shared/api/json_record';
import { normalizeAgUiStreamEvent } from '../../shared/api/sessions/types';
import { mapSessionHistoryToMessages } from '../messages/history/session_history';
import type { ChatMessage } from '../messages/records/chat_message';
import { isTextLike } from '../messages/records/message_parts';
import { isToolCall } from '../messages/records/message_reading';
import { LiveConversation } from '../messages/testing/live_conversation';
import { toToolUiPart } from '../messages/tools/tool_ui_part';
import { formatMessage } from '../texts/message_formatter';

let daemon: TestDaemon;
/**
 * The table of cases is built before `beforeAll` has run, when this is still unset. Its reactions
 * may use the client only because they read it when an event calls them.
 */
let client: DaemonClient;
beforeAll(async () => {
  daemon = await startDaemon();
  client = new DaemonClient(daemon);
});
afterAll(() => daemon.stop());

/** Holds a turn with the daemon; `react` may answer its events. */
async function converse(
  userPrompt: string,
  react: (event: JsonRecord, session: JsonRecord) => unknown = () => undefined,
): Promise<{ live: readonly ChatMessage[]; stored: readonly ChatMessage[] }> {
  const session = await client.call('CreateSession', { projectId: '__assistant__' });
  // One request id can serve every conversation, since each has a session and a `LiveConversation`
  // of its own.
  const address = { requestId: 'request', sessionId: String(session.sessionId) };
  const conversation = new LiveConversation('answer', { t: formatMessage });
  for await (const frame of client.stream('StreamChat', { ...session, userPrompt, requestId: 'request' })) {
    // A frame without an event type is taken as the end of the turn.
    if (frame.eventType) {
      // Awaited before the event is taken and the next frame is read, so an approval or a steer
      // has had its reply from the daemon by then. A reaction that fails ends the conversation and
      // with it the test.
      await react(frame, session);
      conversation.take({ ...address, type: 'event', event: normalizeAgUiStreamEvent(frame) });
    } else {
      conversation.take({ ...address, type: 'completed' });
    }
  }
  // Asked for after the loop, as the history is to be compared with the finished turn and not with
  // a part of it.
  const history = await client.call('GetSessionHistory', session);
  return {
    live: conversation.messages,
    stored: mapSessionHistoryToMessages(recordsOf(history.messages), address.sessionId),
  };
}

/** An answer as the user sees it: no ids and times, and of a call what its card shows. */
function lookOf(messages: readonly ChatMessage[]) {
  // An error may be kept on the message or in a part of its own. The part is filtered out and its
  // text read into `error`, so that both forms compare as equal.
  return messages.map((message) => ({
    role: message.role,
    status: message.status,
    inputMode: message.role === 'user' ? message.inputMode : undefined,
    parts: message.parts
      .filter(({ type }) => type !== 'tool-approval' && type !== 'error')
      .map((part) => {
        // A text part 'Hello' becomes `['text', 'Hello']`; a part without text leaves its type and
        // `false`, so its presence and position still count.
        if (!isToolCall(part)) return [part.type, isTextLike(part) && part.text];
        const { type, state, input, output, errorText, durationMs } = toToolUiPart(part, message);
        return [type, state, input, output, errorText, durationMs];
      }),
    error: message.error ?? message.parts.find((part) => part.type === 'error')?.errorText,
  }));
}

// Fields are named outright here, since a comparison of two readings can't notice a mistake that
// both share. `toEqual` passes over undefined fields but fails on other unlisted ones; only the
// tool call, matched with `objectContaining`, may hold more.
it('follows a turn from its reasoning to the files of a background task', async () => {
  const { live } = await converse('reasoning background');
  const serving = { servingProvider: 'Scripts', servingModelId: 'script-swift' };
  const callId = expect.stringMatching(/^call_/);
  // These are patterns and not values: where `execId` stands twice below, each field is checked
  // for its form, not for being equal to the other.
  const execId = expect.stringMatching(/^exec_/);
  const picture = expect.stringMatching(/^task:.*landscape\.png$/);
  // The call's `resultText` still says that the task is running, as it was returned at the start,
  // while `executionStatus` and `executionArtifacts` tell how the task ended.
  expect(live).toEqual([
    {
      id: 'answer',
      role: 'assistant',
      createdAt: '',
      status: 'complete',
      turnId: expect.stringMatching(/^turn_/),
      ...serving,
      parts: [
        {
          id: 'p_thk_answer_1',
          startedAtMs: expect.any(Number),
          durationMs: expect.any(Number),
          type: 'reasoning',
          state: 'done',
          text: expect.stringMatching(/^The user/),
          ...serving,
        },
        {
          id: 'p_txt_answer_1',
          type: 'text',
          state: 'done',
          text: expect.stringMatching(/is 42\.$/),
          ...serving,
        },
        expect.objectContaining({
          id: expect.stringMatching(/^p_tc_call_/),
          type: 'tool-call',
          state: 'success',
          callId,
          name: 'shell.run',
          argumentsJson: '{"command":"render landscape","mode":"async"}',
          resultText: expect.stringContaining('"status":"running"'),
          isError: false,
          execId,
          executionTaskId: execId,
          executionMode: 'async',
          executionStatus: 'completed',
          executionArtifacts: [picture],
        }),
        {
          id: 'p_txt_answer_1_seg_3',
          type: 'text',
          state: 'done',
          text: expect.stringMatching(/^The picture is ready:\n\n!/),
          ...serving,
        },
      ],
    },
  ]);
});

// Each case gives a name, a prompt and a reaction. For events that a reaction doesn't care about,
// its condition yields `false`, and awaiting that changes nothing.
it.concurrent.each([
  ['reasoning, tools and a plan', 'reasoning tools plan', () => undefined],
  ['a failure', 'tools turn-failure', () => undefined],
  [
    'an approved call',
    'approval',
    ({ eventType, callId }: JsonRecord) =>
      eventType === 'turn_suspended_for_approval' &&
      client.call('ResolveApproval', { callId, decision: 'approved', approved: true }),
  ],
  [
    'a refused call',
    'approval',
    ({ eventType, callId }: JsonRecord) =>
      eventType === 'turn_suspended_for_approval' &&
      client.call('ResolveApproval', { callId, decision: 'denied', approved: false }),
  ],
  [
    'a steer',
    'table',
    ({ eventType }: JsonRecord, session: JsonRecord) =>
      eventType === 'turn_started' && client.call('SteerChat', { ...session, steerContent: 'math' }),
  ],
])('looks the same live and stored: %s', async (_what, userPrompt, react) => {
  const { live, stored } = await converse(userPrompt, react);
  // The live side holds no message for the prompt, so the first stored one is taken off and
  // checked by itself: for 'table' its parts are `[['text', 'table']]`. What remains must match
  // the live messages in number and order.
  const [prompt, ...answers] = lookOf(stored);
  expect(prompt?.parts).toEqual([['text', userPrompt]]);
  expect(lookOf(live)).toEqual(answers);
});
