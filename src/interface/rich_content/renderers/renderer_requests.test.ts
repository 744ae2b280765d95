/*
 * Runs the requests of an extension's page against a fake application and compares both the reply
 * and the calls made on the page's behalf. `connect` builds the handler around a log, `done`;
 * `ask` sends one request through it and returns the reply's error or result followed by that log.
 * The tables therefore list the expected result first and the expected calls after it, and a row
 * that ends with its result asserts that nothing was logged. Each case gets its own handler, log
 * and page storage.
 */
import { expect, it } from 'vitest';
import type { RendererPlacement, RendererSpec } from '../../../shared/api/capability_records';
import type { RendererTarget } from '../../../shared/api/window_records';
import { normalizeRendererSpec } from '../../stores/renderer_catalog';
import { createMemoryPageStorage } from '../../stores/testing/memory_storage';
import { createPageWishes } from './page_wishes';
import { createRendererRequests, type RendererClient } from './renderer_requests';
import { createRendererResources } from './renderer_resource';

interface Scene {
  spec?: Partial<RendererSpec>;
  target?: RendererTarget;
  placement?: RendererPlacement;
  isPutAway?: boolean;
}

/**
 * Granted by default, so a case about a missing permission has to override `permissions` through
 * `spec`.
 */
const ALL = ['host.readResource', 'host.sendMessage', 'host.openRenderer'];

/** A renderer's way to the application, and everything that is done for it. */
function connect({ spec, target = {}, placement = 'drawer-tab', isPutAway = false }: Scene = {}) {
  const done: unknown[] = [];
  // Makes an async function that logs its name and arguments, then resolves to a fixed answer.
  const record =
    <Answer>(name: string, answer: Answer) =>
    async (...values: unknown[]) => {
      done.push([name, ...values]);
      return answer;
    };
  const unexpected = async () => {
    throw new Error('This resource was not asked for.');
  };
  const client: RendererClient = {
    invokeTool: record('tool', { success: false, output: null, errorMessage: 'no luck' }),
    announceToolUpdate: () => {},
    readResource: createRendererResources({
      acquireAttachment: unexpected,
      acquireTaskArtifact: unexpected,
      releaseResource: () => {},
      async readResourceBlob(source) {
        // The round trip through JSON drops members that are undefined, so the log holds only what
        // the read really names.
        done.push(['read', JSON.parse(JSON.stringify(source))]);
        return new Blob(['# Plan'], { type: 'text/markdown' });
      },
    }),
    openWindow: record('window', true),
    openTab(...values) {
      done.push(['tab', ...values]);
      return null;
    },
    isWebPage: ({ uri }) => uri?.startsWith('https:') === true,
  };
  const answer = createRendererRequests({
    client,
    getView: () => ({
      renderer: normalizeRendererSpec({ id: '@a.b:r', allowedTools: ['save'], permissions: ALL, ...spec }),
      target,
      placement,
    }),
    sendMessage: record('message', undefined),
    mayOpenPage: record('question', false),
    wishes: createPageWishes(createMemoryPageStorage(), '@a.b'),
    isPutAway: () => isPutAway,
    changeTitle: record('title', undefined),
    changeHeight: record('height', undefined),
  });
  return { answer, done };
}

/** The result of a request or why it was refused, and what was done for it. */
async function ask(method: unknown, payload: unknown, scene: Scene) {
  const { answer, done } = connect(scene);
  // Zero is a valid id although it is falsy, so a check by truthiness in the handler would fail
  // each case here.
  const reply = await answer({ id: 0, method, payload });
  expect(reply?.id).toBe(0);
  return [reply?.error ?? reply?.result, ...done];
}

/**
 * Has no `projectId`, so the cases show that one named by the page is dropped and not let through.
 */
const group = { teamId: 't1', spaceId: 's1', sessionId: 'c1' };

// Each row holds the method, payload and scene, then the expected result and calls. In the first,
// `projectId` 'p1' fills in for the lacking `teamId`. The page's own 't2' never gets into a
// message or target, the number 7 as title and the placement 'ceiling' are dropped, and a height
// of 10 or 5000 is clamped to 48 or to 720 in the sidebar and 640 in a message block.
it.each<[string, unknown, Scene, ...unknown[]]>([
  [
    'tool.invoke',
    { toolName: ' save ', arguments: { a: 1 } },
    { target: { projectId: 'p1', spaceId: 's1' } },
    { success: false, output: null, errorMessage: 'no luck' },
    [
      'tool',
      {
        pluginId: '@a.b',
        rendererId: '@a.b:r',
        toolName: 'save',
        arguments: { a: 1 },
        context: { spaceId: 's1', teamId: 'p1', sessionId: undefined },
      },
    ],
  ],
  [
    'tool.invoke',
    { toolName: 'delete' },
    {},
    "[PERMISSION_DENIED] tool 'delete' is not allowlisted for renderer '@a.b:r'",
  ],
  [
    'host.sendMessage',
    { text: ' Hi ', teamId: 't2', projectId: 't2', metadata: [] },
    { target: group },
    { ok: true },
    ['message', { text: 'Hi', teamId: 't1', sessionId: 'c1' }],
  ],
  ['host.sendMessage', { text: ' ' }, {}, '[INVALID_ARGUMENT] message text is required'],
  [
    'host.sendMessage',
    { text: 'Hi' },
    { spec: { permissions: [] } },
    "[PERMISSION_DENIED] renderer '@a.b:r' lacks 'host.sendMessage' permission",
  ],
  [
    'host.openRenderer',
    { target: { path: 'a.md', title: 7, spaceId: 's2', projectId: 't2' }, placement: 'ceiling' },
    { target: group },
    { ok: true },
    ['tab', { ...group, path: 'a.md' }, { placement: undefined, conversation: undefined }],
  ],
  [
    'host.openRenderer',
    { target: { path: 'a.md', title: 'A' }, placement: 'window' },
    {},
    { ok: true },
    ['window', { rendererId: undefined, title: 'A', target: { path: 'a.md', title: 'A' } }],
  ],
  [
    'host.openRenderer',
    { target: { path: 'a.md' } },
    { placement: 'window' },
    { ok: true },
    ['window', { rendererId: undefined, title: undefined, target: { path: 'a.md' } }],
  ],
  [
    'host.openRenderer',
    { target: { uri: 'https://a.test/?secret' } },
    {},
    '[PERMISSION_DENIED] the user has not opened the page',
    ['question', { uri: 'https://a.test/?secret' }],
  ],
  [
    'host.openRenderer',
    { target: { path: 'a.md' } },
    { isPutAway: true },
    '[PERMISSION_DENIED] the page is out of sight',
  ],
  ['host.openRenderer', { target: [] }, {}, '[INVALID_ARGUMENT] target object is required'],
  ['host.setTitle', { title: ' T ' }, {}, { ok: true }, ['title', 'T']],
  ['host.resize', { height: 100.2 }, {}, { ok: true }],
  ['host.resize', { height: 10 }, { placement: 'sidebar' }, { ok: true, height: 48 }, ['height', 48]],
  ['host.resize', { height: 5000 }, { placement: 'sidebar' }, { ok: true, height: 720 }, ['height', 720]],
  [
    'host.resize',
    { height: 5000 },
    { placement: 'message-block' },
    { ok: true, height: 640 },
    ['height', 640],
  ],
  ['host.resize', { height: Number.NaN }, { placement: 'sidebar' }, { ok: true }],
  ['constructor', {}, {}, "[METHOD_NOT_ALLOWED] unsupported host RPC method 'constructor'"],
])('answers %s with %j', async (method, payload, scene, ...expected) => {
  expect(await ask(method, payload, scene)).toEqual(expected);
});

/**
 * `# Plan` is six bytes long, as the fake blob holds it; 'Caffè' below has five characters but
 * also six bytes, because è takes two in UTF-8.
 */
const plan = { mime: 'text/markdown', byteCount: 6, text: '# Plan' };

// What the request names wins over the target's own address. Without a project the read uses
// 'default_project', and `editable` is true only in the row where the path comes from the target
// and not from the request.
it.each<[RendererTarget, object, ...unknown[]]>([
  [{ content: 'Caffè' }, {}, { mime: 'text/plain', byteCount: 6, text: 'Caffè', path: '', editable: false }],
  [{}, {}, '[INVALID_ARGUMENT] resource uri or path is required'],
  [
    { path: 'a.md' },
    {},
    { ...plan, path: 'a.md', editable: true },
    ['read', { projectId: 'default_project', path: 'a.md' }],
  ],
  [
    { path: 'a.md', projectId: 'p1', sessionId: 'c1' },
    { uri: 'file://b.md' },
    { ...plan, path: 'file://b.md', editable: false },
    ['read', { projectId: 'p1', src: 'file://b.md', sessionId: 'c1' }],
  ],
  [
    { uri: 'task://t1/artifacts/0/a.md', projectId: 'p1' },
    { path: '/etc/a.md', as: 'bytes' },
    {
      mime: 'text/markdown',
      byteCount: 6,
      bytes: new TextEncoder().encode('# Plan'),
      path: '/etc/a.md',
      editable: false,
    },
    ['read', { projectId: 'p1', path: '/etc/a.md' }],
  ],
  [{ uri: 'task://t1' }, {}, '[INVALID_ARGUMENT] invalid task resource locator: task://t1'],
  [{ uri: 'attachment://../a' }, {}, '[INVALID_ARGUMENT] invalid attachment locator: attachment://../a'],
])('reads for a renderer of %j what %j names', async (target, request, ...expected) => {
  expect(await ask('host.readResource', request, { target })).toEqual(expected);
});

it('answers only what is a request', async () => {
  const { answer } = connect();
  // A message without an id could not be matched to a reply, so it gets null, not an error.
  expect([await answer('ready'), await answer({ method: 'host.setTitle' })]).toEqual([null, null]);
});
