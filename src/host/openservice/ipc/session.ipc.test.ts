import { beforeEach, describe, expect, it } from 'vitest';
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import { sessionBridge } from '../../../shared/api/bridge/session.bridge';
import {
  type ChatStreamEnvelope,
  type DeliveredStreamEvent,
  normalizeAgUiStreamEvent,
} from '../../../shared/api/sessions/types';
import { cleanupAllChatStreams } from '../../bizservice/chat_stream/stream_lane';
import { ScriptedWindow } from '../testing/scripted_window';
import { registerSessionIpc } from './session.ipc';

const start = {
  requestId: 'r',
  sessionId: 's',
  projectId: ' p ',
  spaceId: 'space',
  mode: 'solo',
  userPrompt: 'hi',
};
const textFrame = { eventType: 'text_delta', delta: 'a', seq: 0, timestampUnixMs: 1 };
const endFrame = { eventType: 'turn_completed', seq: 1, timestampUnixMs: 1 };
const memberEnd = { ...endFrame, memberId: 'm' };
const planFrame = { eventType: 'todo_updated', ordinal: 4, handledAtUnixMs: 5, timestampUnixMs: 1 };

const stream = { requestId: 'r', sessionId: 's' };
const event = (frame: object, seq: number) => ({
  ...stream,
  type: 'event',
  seq,
  event: { ...normalizeAgUiStreamEvent(frame), seq, ordinal: seq },
});
const error = (text: string, details: { seq?: number; code?: string } = {}) => ({
  ...stream,
  type: 'error',
  error: text,
  ...details,
});

/** A window with one chat, and the words in which the table below tells its fate. */
class ChatRun extends ScriptedWindow {
  constructor() {
    super();
    registerSessionIpc(this);
  }

  start = () => this.call(sessionBridge.startChat, start);
  stop = () => this.call(sessionBridge.stopChat, 'r');
  frames = (...frames: object[]) => {
    for (const frame of frames) this.streams[0]?.next(frame);
  };
  end = () => this.streams[0]?.complete();
  fail = (message: string) => this.streams[0]?.error(new Error(message));

  /** Stops the chat; `meanwhile` happens before the daemon answers. */
  stopDuring = async (answer: unknown, meanwhile = () => {}) => {
    this.answer = () => {
      meanwhile();
      return answer;
    };
    await this.stop();
  };
}

const runs: [name: string, run: (chat: ChatRun) => unknown, envelopes: unknown[]][] = [
  [
    'a turn that ends',
    (chat) => {
      chat.frames(textFrame, endFrame);
      chat.end();
      chat.end();
    },
    [event(textFrame, 0), event(endFrame, 1), { ...stream, type: 'completed', seq: 1 }],
  ],
  [
    'an end without the turn’s completion',
    (chat) => {
      chat.frames(memberEnd);
      chat.end();
    },
    [
      event(memberEnd, 1),
      error('Stream completed prematurely without turn_completed event', {
        seq: 1,
        code: 'STREAM_UNFINISHED',
      }),
    ],
  ],
  [
    'a failure after the completion',
    (chat) => {
      chat.frames(endFrame);
      chat.fail('broken');
    },
    [event(endFrame, 1), error('broken', { seq: 1 })],
  ],
  [
    'a plan update',
    (chat) => chat.frames(planFrame),
    [event(planFrame, 4), { ...stream, type: 'todo_updated', seq: 4, items: [], handledAtUnixMs: 5 }],
  ],
  ['a stop', (chat) => chat.stopDuring({ outcome: 'stopped' }), [{ ...stream, type: 'cancelled' }]],
  [
    'a stop of which the stream tells, too',
    (chat) => chat.stopDuring({ outcome: 'stopped' }, () => chat.frames({ eventType: 'cancelled', seq: 2 })),
    [{ ...stream, type: 'cancelled' }],
  ],
  ['a stop in short', (chat) => chat.stopDuring({ stopped: true }), [{ ...stream, type: 'cancelled' }]],
  ['a stop that comes too late', (chat) => chat.stopDuring({}), [{ ...stream, type: 'completed' }]],
  [
    'a stop that the turn’s end overtakes',
    (chat) =>
      chat.stopDuring({ outcome: 'not_found' }, () => {
        chat.frames(endFrame);
        chat.end();
      }),
    [event(endFrame, 1), { ...stream, type: 'completed' }],
  ],
  [
    'a stop between the turn’s end and that of its stream',
    async (chat) => {
      await chat.stopDuring({}, () => chat.frames(endFrame));
      chat.end();
    },
    [event(endFrame, 1), { ...stream, type: 'completed', seq: 1 }],
  ],
  [
    'a stop of a stream that just failed',
    (chat) => chat.stopDuring({ outcome: 'not_found' }, () => chat.fail('broken')),
    [error('broken')],
  ],
  [
    'a stop that the daemon refuses',
    async (chat) => {
      const stop = chat.stopDuring(Promise.reject(new Error('refused')));
      await expect(stop).rejects.toThrow('refused');
      chat.frames(endFrame);
      chat.end();
    },
    [event(endFrame, 1), { ...stream, type: 'completed', seq: 1 }],
  ],
  [
    'the end of the daemon',
    (chat) => {
      cleanupAllChatStreams(chat.binding, { emitError: true, reason: 'Daemon process exited unexpectedly' });
    },
    [error('Daemon process exited unexpectedly', { code: 'CONNECTION_LOST' })],
  ],
  ['the end of the page', (chat) => cleanupAllChatStreams(chat.binding, { reason: 'Window closed' }), []],
  [
    'a second start under its id',
    async (chat) => {
      await expect(chat.start()).rejects.toThrow("Request 'r' is already active in this window.");
      chat.frames(textFrame);
    },
    [event(textFrame, 0)],
  ],
];

let chat: ChatRun;
beforeEach(() => {
  chat = new ChatRun();
});

describe('a running chat', () => {
  it.each(runs)('tells its window of %s', async (_name, run, envelopes) => {
    await chat.start();
    await run(chat);
    expect(chat.pushes).toEqual(envelopes.map((value) => [pushesBridge.onChatStreamEvent.channel, value]));
    expect(chat.streams).toHaveLength(chat.binding.activeChatStreams.size);
  });
});

describe('a chat that waits for the connection', () => {
  let settle: { connect(): void; fail(reason: Error): void };
  let started: Promise<unknown>;
  beforeEach(() => {
    chat.connected = new Promise((connect, fail) => {
      settle = { connect, fail };
    });
    started = chat.start();
  });
  const envelopes = () => chat.pushes.map(([, value]) => value);

  it.each([
    ['comes', () => settle.connect()],
    ['fails', () => settle.fail(new Error('offline'))],
  ])('stays stopped when the connection %s', async (_name, settleConnection) => {
    await chat.stop();
    settleConnection();
    await started;
    expect([envelopes(), chat.calls]).toEqual([[{ ...stream, type: 'cancelled' }], []]);
  });

  it('fails with the connection', async () => {
    settle.fail(new Error('offline'));
    await expect(started).rejects.toThrow('offline');
    expect([envelopes(), chat.binding.activeChatStreams.size]).toEqual([[error('offline')], 0]);
  });

  it('opens no stream for a window that has closed', async () => {
    chat.binding.isClosing = true;
    settle.connect();
    await started;
    expect([envelopes(), chat.calls, chat.binding.activeChatStreams.size]).toEqual([[], [], 0]);
  });
});

it('joins the text for which the window has no time, and keeps it before what comes after', async () => {
  let takeAll = () => {};
  chat.page.whenTaken = () => new Promise((resolve) => (takeAll = resolve));
  await chat.start();
  const piece = (seq: number) => ({ ...textFrame, seq, delta: String(seq) });
  const told = () =>
    chat.pushes.map(([, value]) => {
      const { type, event } = value as ChatStreamEnvelope & { event?: DeliveredStreamEvent };
      return event?.textDelta ?? type;
    });
  chat.frames(piece(0), piece(1), piece(2));
  expect(told()).toEqual(['0']);
  takeAll();
  await Promise.resolve();
  expect(told()).toEqual(['0', '12']);
  chat.frames(piece(3), piece(4), { ...endFrame, seq: 5 });
  chat.end();
  expect(told()).toEqual(['0', '12', '34', 'event', 'completed']);
});

it('asks the daemon for a turn with everything that the window said', async () => {
  const image = { type: 'image', attachmentId: 'a', name: null, mimeType: null };
  await chat.call(sessionBridge.startChat, {
    ...start,
    content: ['look', image],
    attachmentIds: ['a', 'b'],
    fileReferences: [{ relativePath: ' x.md ' }, { relativePath: ' ' }],
    providerName: 'maker',
    modelId: ' model ',
    reasoningEffort: ' ',
    queueItemIds: [' q ', 'q', '', 3, 'w'],
  });
  expect(chat.calls).toEqual([
    [
      'StreamChatAsync',
      {
        ...start,
        projectId: 'p',
        userPrompt: 'look',
        content: [{ type: 'text', text: 'look' }, image],
        attachmentIds: ['a', 'b'],
        fileReferences: [{ relativePath: 'x.md', expectedHash: null }],
        groupId: null,
        providerName: 'maker',
        provider: 'maker',
        providerInstanceId: 'maker',
        modelId: 'model',
        model: 'model',
        wireProtocol: null,
        reasoningEffort: null,
        resetModelToDefault: false,
        queueItemIds: ['q', 'w'],
      },
    ],
  ]);
});

it.each([
  [{ requestId: '' }, 'Invalid or missing requestId'],
  [{ sessionId: 3 }, 'Invalid or missing sessionId'],
  [{ userPrompt: undefined, content: 'text' }, 'Invalid or missing userPrompt'],
  [{ userPrompt: ' ', fileReferences: [{ relativePath: ' ' }] }, 'Invalid or missing userPrompt'],
  [{ projectId: ' ' }, 'Invalid or missing projectId'],
  [{ spaceId: null }, 'Invalid or missing spaceId'],
  [{ mode: 'Solo' }, "Invalid or missing mode: expected 'solo' or 'team', received 'Solo'"],
  [{ providerName: 'maker' }, 'modelId is required when a provider instance is specified'],
  [{ modelId: 'm' }, 'providerInstanceId or groupId is required when modelId is specified'],
  [
    { resetModelToDefault: true, modelId: 'm', groupId: 'g' },
    'resetModelToDefault requires a null model target',
  ],
])('refuses a start with %j', async (change, message) => {
  await expect(chat.call(sessionBridge.startChat, { ...start, ...change })).rejects.toThrow(message);
  expect([chat.calls, chat.binding.activeChatStreams.size]).toEqual([[], 0]);
});

const scope = { sessionId: ' s ', projectId: 'p' };

it.each([
  ['createSession', { projectId: ' p ' }, 'CreateSessionAsync', { projectId: 'p' }],
  ['getSessionHistory', scope, 'GetSessionHistoryAsync', { sessionId: 's', projectId: 'p', limit: 40 }],
  [
    'getSessionHistory',
    { ...scope, limit: 500, beforeCursor: ' c' },
    'GetSessionHistoryAsync',
    { sessionId: 's', projectId: 'p', limit: 100, beforeCursor: ' c' },
  ],
  ['clearSessionContext', scope, 'ClearSessionContextAsync', { sessionId: 's', projectId: 'p' }],
  ['stopChat', 'team:s', 'StopChatAsync', { sessionId: 's' }],
  [
    'steerChat',
    { sessionId: ' s ', attachmentIds: ['a'], teamId: ' ' },
    'SteerChatAsync',
    {
      sessionId: 's',
      projectId: '',
      steerContent: '',
      content: [{ type: 'image', attachmentId: 'a', name: null, mimeType: null }],
      attachmentIds: ['a'],
      source: 'user',
    },
  ],
  ['getPendingApprovals', undefined, 'GetPendingApprovalsAsync', {}],
  ['getPendingApprovals', ' s ', 'GetPendingApprovalsAsync', { sessionId: 's' }],
  [
    'resolveApproval',
    { callId: 'c', approved: true },
    'ResolveApprovalAsync',
    { callId: 'c', decision: 'approved', approved: true },
  ],
  [
    'resolveApproval',
    { approvalId: ' a ', decision: 'approved', approved: false, reason: ' ' },
    'ResolveApprovalAsync',
    { approvalId: 'a', decision: 'approved', approved: false },
  ],
  // Neither no answer nor half of one is a consent.
  ...[{}, { decision: 'yes' }, { decision: 'denied', approved: true }].map(
    (answer) =>
      [
        'resolveApproval',
        { callId: 'c', ...answer },
        'ResolveApprovalAsync',
        { callId: 'c', decision: 'denied', approved: false },
      ] as const,
  ),
] as const)('%s of %j asks the daemon', async (member, payload, method, body) => {
  await chat.call(sessionBridge[member], payload);
  expect(chat.calls).toEqual([[method, body]]);
});

it('asks nothing where there is nothing to ask for', async () => {
  expect(await chat.call(sessionBridge.getCurrentTurnContext, { sessionId: ' ' })).toBeNull();
  for (const id of ['', 'gone', 'team:', {}]) await chat.call(sessionBridge.stopChat, id);
  await expect(chat.call(sessionBridge.resolveApproval, { callId: ' ' })).rejects.toThrow(
    'Invalid or missing approvalId / callId',
  );
  await expect(chat.call(sessionBridge.steerChat, { sessionId: 's', text: ' ' })).rejects.toThrow(
    'Invalid SteerChatInput: sessionId and content are required.',
  );
  expect(chat.calls).toEqual([]);
});
