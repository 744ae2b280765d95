import { beforeEach, describe, expect, it } from 'vitest';
import { assistantBridge } from '../../../shared/api/bridge/assistant.bridge';
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import { ScriptedWindow } from '../testing/scripted_window';
import { registerAssistantIpc } from './assistant.ipc';

const own = { projectId: '__assistant__', archived: false };
const storedSessions = [
  { ...own, sessionId: 's', title: 'Mine', updatedAtUnixMs: 5 },
  { ...own, id: 't', title: 3 },
  { ...own, sessionId: 'old', archived: 1 },
  { sessionId: 'foreign', projectId: 'p' },
  { ...own, title: 'no id' },
  's',
];
const start = { requestId: 'r', sessionId: ' s ', spaceId: 'space', userPrompt: 'hi' };
const stream = { requestId: 'r', sessionId: 's' };

let page: ScriptedWindow;
let answers: Record<string, unknown>;
beforeEach(() => {
  page = new ScriptedWindow();
  registerAssistantIpc(page);
  answers = { ListSessionsAsync: storedSessions };
  page.answer = (method) => answers[method];
});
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
  for (const [sessionId, refusal] of [
    ['old', 'Assistant session not found: old'],
    [' foreign ', 'Assistant session not found: foreign'],
    [' ', 'Invalid or missing sessionId'],
  ]) {
    await expect(page.call(assistantBridge.getAssistantHistory, { sessionId })).rejects.toThrow(refusal);
  }
  answers.CreateSessionAsync = storedSessions[2];
  await expect(page.call(assistantBridge.createAssistantSession)).rejects.toThrow(
    'CreateSession did not return an assistant session.',
  );
});

it('carries a turn to the page, reduced to what it shows', async () => {
  await page.call(assistantBridge.startAssistantChat, start);
  const at = (ordinal: number) => ({ turnId: 'u', stepIndex: 1, ordinal, timestampUnixMs: 9 });
  const serving = { servingProvider: 'maker', servingModelId: 'm' };
  const frames = [
    { ...at(0), eventType: 'turn_started' },
    { ...at(1), eventType: 'thought_delta', thought: 'hm', sessionId: 's' },
    { ...at(2), eventType: 'text_delta', delta: 'one', seq: 12, ...serving },
    { ...at(3), eventType: 'text_delta', delta: '\n\n' },
    { ...at(4), type: 'text_delta', delta: 'no daemon type' },
    { ...at(5), eventType: 'tool_started', toolCallId: 'c', toolName: 'read', arguments: { path: 'x' } },
    { ...at(6), eventType: 'tool_completed', callId: 'c', status: 'fail' },
    { ...at(7), eventType: 'tool_completed', callId: 'd', toolName: 'list' },
    { ...at(8), eventType: 'turn_steered', steerContent: 'wait', steerId: 'i', steerIds: ['i', ' '] },
    { ...at(9), eventType: 'error' },
  ];
  for (const frame of frames) page.streams[0]?.next(frame);
  page.streams[0]?.complete();

  const event = (seq: number, fields: object) => ({
    ...stream,
    type: 'event',
    seq,
    event: { ...at(seq), ...fields, seq },
  });
  const steered = {
    eventType: 'turn_steered',
    textDelta: 'wait',
    thinkingDelta: null,
    steerId: 'i',
    steerIds: ['i'],
    steerContent: 'wait',
    messageId: null,
    source: null,
    inputMode: null,
    callId: null,
    approvalId: null,
    reason: null,
    target: null,
    toolName: null,
    argumentsJson: null,
    toolResult: null,
    isError: null,
  };
  expect(envelopes()).toEqual([
    event(1, { eventType: 'thinking_delta', thinkingDelta: 'hm', sessionId: 's' }),
    event(12, { eventType: 'text_delta', textDelta: 'one', ...serving }),
    event(3, { eventType: 'text_delta', textDelta: '\n\n' }),
    event(5, { eventType: 'tool_executing', callId: 'c', toolName: 'read', argumentsJson: '{"path":"x"}' }),
    event(6, {
      eventType: 'tool_result',
      callId: 'c',
      toolName: null,
      isError: true,
      toolResult: 'tool execution failed',
    }),
    event(7, { eventType: 'tool_result', callId: 'd', toolName: 'list', isError: false, toolResult: '{}' }),
    event(8, steered),
    event(9, { eventType: 'turn_failed', toolResult: 'Stream error' }),
    { ...stream, type: 'completed', seq: 9 },
  ]);
});

it('reads a stored history in each form in which the daemon keeps it', async () => {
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
  const metadata = {
    thought: 'hm',
    steer: true,
    orderedParts: [{ type: 'text', text: 'a' }],
    toolDiagnostics: [{ toolCallId: 'c', arguments: { a: 1 } }, { toolName: 'no id' }],
    turnId: 'from metadata',
    servingModelId: 'm',
  };
  const metadataJson = JSON.stringify(metadata);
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

  it.each([
    ['r', true, stopped],
    [{ request_id: ' r ' }, false, notFound],
    [{ requestId: '', sessionId: 's' }, true, stopped],
  ])('of %j ends the running stream', async (input, success, result) => {
    await page.call(assistantBridge.startAssistantChat, start);
    answers.StopChatAsync = { success };
    expect(await page.call(assistantBridge.stopAssistantChat, input)).toEqual(result);
    expect([envelopes(), page.streams]).toEqual([[{ ...stream, type: 'cancelled' }], []]);
    expect(page.calls.at(-1)).toEqual(['StopChatAsync', { sessionId: 's' }]);
  });

  it('without a stream asks the daemon all the same', async () => {
    answers.StopChatAsync = { success: false };
    expect(await page.call(assistantBridge.stopAssistantChat, stream)).toEqual(notFound);
  });

  it.each([
    [{ sessionId: 's' }, 'Invalid StopAssistantChatInput'],
    ['r', 'Invalid or missing sessionId'],
  ])('of %j without a stream is refused', async (input, refusal) => {
    await expect(page.call(assistantBridge.stopAssistantChat, input)).rejects.toThrow(refusal);
    expect(page.calls).toEqual([]);
  });
});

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
  expect([page.streams, page.binding.activeAssistantChatStreams.size]).toEqual([[], 0]);
});

it('steers in the name of the assistant', async () => {
  await page.call(assistantBridge.steerAssistantChat, { sessionId: 's', text: ' wait ', teamId: 'unused' });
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
