/*
 * Checks how a raw daemon answer becomes a snapshot, and which state a load ends in for each kind
 * of bridge and session. A scripted bridge stands in for the desktop one and records its calls, so
 * the last test can tell which session was asked for. The store is module state shared by the load
 * tests, hence the reset before each.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import type { ChatStreamEnvelope } from '../../shared/api/sessions/types';
import { removeBridge, scriptBridge } from '../data/testing/scripted_bridge';
import { groupTurnMessages, normalizeTurnContext } from './turn_context';
import {
  followChatSessions,
  loadTurnContext,
  resetTurnContext,
  turnContextState,
} from './turn_context_store';

describe('the answer of the daemon', () => {
  it('becomes a snapshot of fixed shape', () => {
    // Mixes good members with ones of the wrong type. `truncated: 1` becomes false because only
    // `true` counts, the numeric protocol becomes null, and the entries `'broken'`, `null` and `7`
    // are dropped.
    const answer = {
      sessionId: 's',
      stepIndex: 0,
      status: 'running',
      truncated: 1,
      model: { modelId: 'm', protocol: 5 },
      messages: [
        { id: 'i', role: 'Developer', content: 'password: x', toolCalls: 'none' },
        'broken',
        { role: 'user', content: { text: 'a' } },
        {
          role: 'TOOL',
          name: 'read',
          toolCallId: 'c',
          toolCalls: [
            null,
            { callId: 'c', toolName: 'read', arguments: {}, argumentsJson: '{"secret":"x"}' },
          ],
        },
      ],
      tools: [7, { name: 'read', parametersJsonSchema: '{"secret":{"type":"string"}}' }],
      options: { temperature: 0.5, stop: null, apiKey: 'k', note: 'a' },
    };
    const snapshot = normalizeTurnContext(answer);
    const message = { content: '', toolName: null, toolCallId: null, toolCalls: [] };
    // The third message of the answer gets the key `user-2` although the second was dropped:
    // positions count in the daemon's list. Its content is an object, not a text, so it becomes
    // empty.
    const messages = [
      { ...message, key: 'i', role: 'Developer', content: 'password: [REDACTED]' },
      { ...message, key: 'user-2', role: 'user' },
      {
        ...message,
        key: 'TOOL-3',
        role: 'TOOL',
        toolName: 'read',
        toolCallId: 'c',
        toolCalls: [{ id: 'c', name: 'read', argumentsJson: '{"secret":[REDACTED]}' }],
      },
    ];
    // `stop` is missing from the options because its value is null, and `apiKey` is hidden on
    // account of its label, since the value `k` alone reveals nothing.
    expect(snapshot).toEqual({
      sessionId: 's',
      turnId: null,
      stepIndex: 0,
      turnStatus: 'running',
      providerName: null,
      modelId: 'm',
      protocol: null,
      capturedAt: null,
      truncated: false,
      messages,
      toolSchemas: [{ name: 'read', description: '', parametersJsonSchema: '{"secret":{"type":"string"}}' }],
      options: [
        { label: 'temperature', value: '0.5' },
        { label: 'apiKey', value: '[REDACTED]' },
        { label: 'note', value: 'a' },
      ],
    });
    // `Developer` and `TOOL` land in their groups despite their capitals.
    expect(groupTurnMessages(snapshot?.messages ?? [])).toEqual({
      instructions: [messages[0]],
      conversation: [messages[1]],
      toolResults: [messages[2]],
    });
  });
});

describe('a load', () => {
  beforeEach(resetTurnContext);

  const none = { reason: null, errorText: null, snapshot: null };
  // Its text carries a credential, so the failing case also proves that error texts are redacted.
  // In the case without a session it would turn the outcome into an error if it were called.
  const refuse = async () => {
    throw new Error('HTTP 401, authorization: abcdef');
  };

  it.each([
    [
      'without the member',
      () => scriptBridge(),
      's',
      { ...none, status: 'unavailable', reason: 'ipc-contract-pending' },
    ],
    [
      'without a bridge',
      () => removeBridge(),
      's',
      { ...none, status: 'unavailable', reason: 'desktop-bridge-absent' },
    ],
    [
      'without a session',
      () => scriptBridge({ getCurrentTurnContext: refuse }),
      undefined,
      { ...none, status: 'empty', reason: 'no-session' },
    ],
    [
      'of nothing',
      () => scriptBridge({ getCurrentTurnContext: async () => null }),
      's',
      { ...none, status: 'empty', reason: 'no-capture' },
    ],
    [
      'that fails',
      () => scriptBridge({ getCurrentTurnContext: refuse }),
      's',
      { ...none, status: 'error', errorText: 'HTTP 401, authorization: [REDACTED]' },
    ],
  ])('%s', async (_name, prepare, sessionId, outcome) => {
    prepare();
    const loading = loadTurnContext(sessionId);
    // Checked before the await: the loading state is set synchronously, and even an outcome that
    // needs no bridge call replaces it a microtask later.
    expect(turnContextState.get()).toEqual({ ...none, status: 'loading' });
    await loading;
    expect(turnContextState.get()).toEqual(outcome);
  });

  it('follows the last chat of the window', async () => {
    // An empty object is still a record, so these loads reach the bridge and end with a snapshot
    // of empty members.
    const bridge = scriptBridge({ getCurrentTurnContext: async () => ({}) });
    const stop = followChatSessions();
    const finished = (sessionId: string): ChatStreamEnvelope => ({
      requestId: 'r',
      sessionId,
      type: 'completed',
    });
    bridge.push('onChatStreamEvent', finished('team'));
    await loadTurnContext();
    bridge.push('onAssistantChatStreamEvent', finished('assistant'));
    await loadTurnContext();
    // An empty text is a given session, so it is not replaced by the last chat's; the load stops
    // before the bridge, which is why two calls are expected after three loads.
    await loadTurnContext('');
    stop();
    expect(bridge.calls).toEqual([
      ['getCurrentTurnContext', { sessionId: 'team' }],
      ['getCurrentTurnContext', { sessionId: 'assistant' }],
    ]);
  });
});
