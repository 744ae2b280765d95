/*
 * Drives the assistant's handlers through a scripted window that plays both the page and the
 * daemon. Requests go in through page.call, the daemon's replies come from answers by method name,
 * and what reaches the page is read from page.pushes. Chat frames are fed by hand into
 * page.streams. Each test gets a new window and a new registration, so the handlers start without
 * any known session and their first check has to list.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { assistantBridge } from '../../../shared/api/bridge/assistant.bridge';
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import { normalizeAgUiStreamEvent } from '../../../shared/api/sessions/types';
import { ScriptedWindow } from '../testing/scripted_window';
import { registerAssistantIpc } from './assistant.ipc';

const own = { projectId: '__assistant__', archived: false };
/**
 * Two of these count as open sessions of the assistant: 's', and 't', whose id stands under
 * another key and whose title is no text. The others fail one condition each: archived (with 1
 * rather than true), another project, no id, no record at all.
 */
const storedSessions = [
  { ...own, sessionId: 's', title: 'Mine', updatedAtUnixMs: 5 },
  { ...own, id: 't', title: 3 },
  { ...own, sessionId: 'old', archived: 1 },
  { sessionId: 'foreign', projectId: 'p' },
  { ...own, title: 'no id' },
  's',
];
/**
 * The padded session id is deliberate: everything sent on has to carry 's', as the stream below
 * does.
 */
const start = { requestId: 'r', sessionId: ' s ', spaceId: 'space', userPrompt: 'hi' };
const stream = { requestId: 'r', sessionId: 's' };

let page: ScriptedWindow;
let answers: Record<string, unknown>;
beforeEach(() => {
  page = new ScriptedWindow();
  registerAssistantIpc(page);
  answers = { ListSessionsAsync: storedSessions };
  // Looks the reply up at the moment of the call, so a test can change answers halfway through. A
  // method without an entry gets undefined.
  page.answer = (method) => answers[method];
});
/**
 * Checks the channel of every push while unwrapping it, so a push on another channel fails
 * whichever test reads the envelopes.
 */
const envelopes = () =>
  page.pushes.map(([channel, value]) => {
    expect(channel).toBe(pushesBridge.onAssistantChatStreamEvent.channel);
    return value;
  });

it('knows only the open sessions of the assistant', async () => {
  expect(await page.call(assistantBridge.listAssistantSessions)).toEqual([
    { sessionId: 's', title: 'Mine', updatedAtUnixMs: 5 },
    { sessionId: 't', title: null, updatedAtUnixMs: 0 },
  ]);
  // The refusal names the trimmed id, and a blank id is refused as missing rather than as not
  // found.
  for (const [sessionId, refusal] of [
    ['old', 'Assistant session not found: old'],
    [' foreign ', 'Assistant session not found: foreign'],
    [' ', 'Invalid or missing sessionId'],
  ]) {
    await expect(page.call(assistantBridge.getAssistantHistory, { sessionId })).rejects.toThrow(refusal);
  }
  // Those it has seen once are not looked up again.
  answers.ListSessionsAsync = [];
  // The list is empty by now, so another lookup would refuse 't'. That the call succeeds shows
  // that the earlier listing is still remembered.
  await page.call(assistantBridge.getAssistantHistory, { sessionId: 't' });
  // The daemon answers with the archived session, which doesn't map to an open one, so the
  // creation has to fail.
  answers.CreateSessionAsync = storedSessions[2];
  await expect(page.call(assistantBridge.createAssistantSession)).rejects.toThrow(
    'CreateSession did not return an assistant session.',
  );
});

it('carries to the page what a conversation shows, under one name for each kind', async () => {
  await page.call(assistantBridge.startAssistantChat, start);
  const groupFallbackApplied = { requestedGroupId: 'g', reason: 'group_deleted' };
  // Pairs each daemon frame with the name under which the page gets it; null marks a frame that is
  // held back. The position in the list becomes the frame's seq.
  const frames: [frame: object, eventType: string | null][] = [
    [{ eventType: 'turn_started' }, null],
    [{ eventType: 'step_started', groupFallbackApplied }, 'group_fallback_applied'],
    [{ eventType: 'thought_delta', thought: 'hm' }, 'thinking_delta'],
    [{ eventType: 'model_fallback', fallbackToModel: 'm' }, 'model_fallback'],
    [{ eventType: 'context_compacted' }, 'context_compacted'],
    [{ eventType: 'tool_started', toolCallId: 'c', toolName: 'read' }, 'tool_executing'],
    [{ eventType: 'tool_completed', callId: 'c', status: 'fail' }, 'tool_result'],
    [{ eventType: 'todo_updated' }, null],
    [{ eventType: 'no_such_event' }, null],
    [{ eventType: 'turn_completed', memberId: 'm' }, 'turn_completed'],
    [{ eventType: 'error', error: 'no model' }, 'turn_failed'],
  ];
  const numbered = frames.map(([frame, eventType], seq) => ({ frame: { ...frame, seq }, eventType, seq }));
  for (const { frame } of numbered) page.streams[0]?.next({ ...frame, timestampUnixMs: 9 });
  page.streams[0]?.complete();

  const shown = numbered.flatMap(({ frame, eventType, seq }) => {
    // The page must not take what it doesn't get for lost.
    const firstSeq = 1 + frames.slice(0, seq).findLastIndex(([, shownAs]) => shownAs !== null);
    // A shown event that follows held-back frames names the first of them in firstSeq. For
    // turn_completed at seq 9 the last shown frame before it is 6, so firstSeq is 7 and covers 7
    // and 8. For thinking_delta at seq 2 the frame before it was shown, firstSeq would be 2 as
    // well, and the member is left out.
    const event = {
      ...normalizeAgUiStreamEvent({ ...frame, timestampUnixMs: 9 }),
      eventType,
      // No reason came with it.
      ...(eventType === 'tool_result' && { toolResult: 'tool execution failed' }),
      ...(firstSeq < seq && { firstSeq }),
    };
    return eventType ? [{ ...stream, type: 'event', seq, event }] : [];
  });
  // The closing envelope carries the seq of the last frame, 10.
  expect(envelopes()).toEqual([...shown, { ...stream, type: 'completed', seq: 10 }]);
});

it('reads a stored history in each form in which the daemon keeps it', async () => {
  // Messages taken from modelMessages have just these members besides role and content, while
  // canonical adds those of a message that is mapped as a whole.
  const none = { thought: null, toolCalls: null, toolCallId: null, toolName: null, isError: null };
  const canonical = {
    ...none,
    id: null,
    turnId: null,
    seq: null,
    createdAtUnixMs: null,
    content: null,
    orderedParts: null,
    inputMode: null,
    steerId: null,
    source: null,
    servingProvider: null,
    servingModelId: null,
    servingCapability: null,
    metadataJson: null,
  };
  // Stored without members of its own for these values, the message has to take them from here.
  // The steer flag turns into inputMode 'steer', and the diagnostic without a toolCallId yields no
  // tool call, while the one without a name is called 'tool'.
  const metadata = {
    thought: 'hm',
    steer: true,
    orderedParts: [{ type: 'text', text: 'a' }],
    toolDiagnostics: [{ toolCallId: 'c', arguments: { a: 1 } }, { toolName: 'no id' }],
    turnId: 'from metadata',
    servingModelId: 'm',
  };
  const metadataJson = JSON.stringify(metadata);
  // Six messages go in and six come out, but not one for one. The developer message is dropped,
  // and the one with modelMessages is replaced by two of its four entries: the blank assistant
  // text and the user entry fall away.
  answers.GetSessionHistoryAsync = {
    messages: [
      { role: 'system', content: 'rules' },
      { role: 'developer', content: 'dropped' },
      { role: 'user', id: 'm1', seq: 0, createdAtUnixMs: 7, content: '' },
      { role: 'assistant', metadata_json: metadataJson, servingProvider: 'maker', status: 'failed' },
      {
        role: 'assistant',
        content: '',
        metadataJson: 'no JSON',
        modelMessages: [
          { role: 'assistant', content: ' ' },
          { role: 'assistant', tool_calls: [{ id: 'd', name: 'read', argumentsJson: '{' }] },
          { role: 'tool', tool_call_id: 'd', name: 'read', isError: true },
          { role: 'user', content: 'dropped' },
        ],
      },
      { role: 'tool', toolCallId: 'e' },
    ],
  };
  // Broken JSON does no harm: the unreadable metadata doesn't fail the call, and the arguments '{'
  // are passed on as they are. A tool entry without content gets the JSON text of an empty string.
  expect(await page.call(assistantBridge.getAssistantHistory, { sessionId: ' s ' })).toEqual({
    sessionId: 's',
    revision: 6,
    messages: [
      { ...none, role: 'system', content: 'rules', metadataJson: null },
      { ...canonical, role: 'user', id: 'm1', seq: 0, createdAtUnixMs: 7, content: '' },
      {
        ...canonical,
        role: 'assistant',
        turnId: 'from metadata',
        thought: 'hm',
        orderedParts: metadata.orderedParts,
        inputMode: 'steer',
        toolCalls: [{ callId: 'c', toolName: 'tool', argumentsJson: '{"a":1}' }],
        status: 'failed',
        servingProvider: 'maker',
        servingModelId: 'm',
        metadataJson,
      },
      {
        ...none,
        role: 'assistant',
        content: null,
        toolCalls: [{ callId: 'd', toolName: 'read', argumentsJson: '{' }],
      },
      { ...none, role: 'tool', content: '""', toolCallId: 'd', toolName: 'read', isError: true },
      { ...canonical, role: 'tool', toolCallId: 'e' },
    ],
  });
});

describe('a stop', () => {
  const stopped = { ...stream, stopped: true, outcome: 'stopped' };
  const notFound = { ...stream, stopped: false, outcome: 'not_found' };

  // A bare string is taken as the request id, the snake_case key is accepted and trimmed, and an
  // empty request id falls back to the session. In that last case the expected 'r' can only come
  // from the running stream.
  it.each([
    ['r', true, stopped],
    [{ request_id: ' r ' }, false, notFound],
    [{ requestId: '', sessionId: 's' }, true, stopped],
  ])('of %j ends the running stream', async (input, success, result) => {
    await page.call(assistantBridge.startAssistantChat, start);
    answers.StopChatAsync = { success };
    expect(await page.call(assistantBridge.stopAssistantChat, input)).toEqual(result);
    // The stream is cancelled and removed even where the daemon reports that it had nothing to
    // stop.
    expect([envelopes(), page.streams]).toEqual([[{ ...stream, type: 'cancelled' }], []]);
    expect(page.calls.at(-1)).toEqual(['StopChatAsync', { sessionId: 's' }]);
  });

  it('without a stream asks the daemon all the same', async () => {
    answers.StopChatAsync = { success: false };
    expect(await page.call(assistantBridge.stopAssistantChat, stream)).toEqual(notFound);
  });

  // Without a running stream both ids have to be given. The first input lacks the request id, the
  // second is a bare request id and so lacks the session.
  it.each([
    [{ sessionId: 's' }, 'Invalid StopAssistantChatInput'],
    ['r', 'Invalid or missing sessionId'],
  ])('of %j without a stream is refused', async (input, refusal) => {
    await expect(page.call(assistantBridge.stopAssistantChat, input)).rejects.toThrow(refusal);
    // Not even the sessions were listed: both refusals come before the daemon is asked anything.
    expect(page.calls).toEqual([]);
  });
});

// Each change spoils one member of an otherwise valid start.
it.each([
  [{ requestId: undefined }, 'Invalid or missing requestId'],
  [{ sessionId: '' }, 'Invalid or missing sessionId'],
  [{ userPrompt: null }, 'Invalid userPrompt'],
  [{ userPrompt: ' ' }, 'userPrompt cannot be empty'],
  [{ spaceId: ' ' }, 'Invalid or missing spaceId'],
  [{ sessionId: 'foreign' }, 'Assistant session not found: foreign'],
])('refuses a start with %j', async (change, refusal) => {
  await expect(page.call(assistantBridge.startAssistantChat, { ...start, ...change })).rejects.toThrow(
    refusal,
  );
  // A refused start must leave neither an open stream nor a record, or a later stop would find a
  // chat that never ran.
  expect([page.streams, page.binding.activeAssistantChatStreams.size]).toEqual([[], 0]);
});

it('steers in the name of the assistant', async () => {
  await page.call(assistantBridge.steerAssistantChat, { sessionId: 's', text: ' wait ', teamId: 'unused' });
  // The last call is compared because the session lookup comes before it. The text arrives trimmed
  // as steerContent, teamId isn't passed on, and project and space both fall back to the
  // assistant's id.
  expect(page.calls.at(-1)).toEqual([
    'SteerChatAsync',
    {
      sessionId: 's',
      projectId: '__assistant__',
      spaceId: '__assistant__',
      steerContent: 'wait',
      source: 'user',
    },
  ]);
});
