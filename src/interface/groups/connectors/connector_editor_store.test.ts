/*
 * Covers the connector editor below its dialog: the conversion between a stored connector and the
 * form, the choice of plugins, and the store's flow through robots, pairing and saving. The store
 * runs with fake timers and a fake tool runner, which answers from a shared table and records each
 * call. Every test starts with fresh records, and those that need other replies replace the table,
 * sometimes halfway through.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { JsonRecord } from '../../../shared/api/json_record';
import type { TeamConnector, TeamConnectorInput } from '../../../shared/api/team_records';
import { type ConnectorEditorSurroundings, createConnectorEditor } from './connector_editor_store';
import { buildConnectorInput, readConnectorForm } from './connector_form';
import { loadConnectorPlugins } from './connector_kinds';

const makeConnector = (fields: Partial<TeamConnector>): TeamConnector => ({
  id: 'c1',
  name: '通道',
  ...fields,
});

// Each row gives the plugin, the stored fields, the JSON text expected in the form and the scope
// expected after building. A filterKey has its own field for the webhook, so it is missing from
// the text; for the second plugin it has none and stays there.
it.each<[string, Partial<TeamConnector>, string, JsonRecord]>([
  [
    '@tessarin.webhook',
    { scopeConfig: { filterKey: 'a', x: 1 } },
    '{\n  "x": 1\n}',
    { filterKey: 'a', x: 1 },
  ],
  ['@tessarin.notion', { scopeConfig: { filterKey: 'a' } }, '{\n  "filterKey": "a"\n}', { filterKey: 'a' }],
  ['@brq.zuli', { scopeConfig: { chatId: ' g1 ' } }, '', { chatId: 'g1' }],
])('keeps what %s has in its scope', (pluginId, fields, scopeText, scopeConfig) => {
  // Without the ingress capability the built input must say false for ingressEnabled, although the
  // form's default is true.
  const connector = makeConnector({ pluginId, capabilities: ['tools'], ...fields });
  const form = readConnectorForm(connector);
  expect(form.scopeText).toBe(scopeText);
  expect(buildConnectorInput('t1', form, null, connector)).toMatchObject({
    id: 'c1',
    pluginId,
    scopeConfig,
    ingressEnabled: false,
  });
  // An array is valid JSON, so this gets past the parser and reaches the check for an object.
  const broken = { ...form, scopeText: '[]' };
  expect(() => buildConnectorInput('t1', broken, null)).toThrow('连接范围必须是 JSON 对象');
});

it('offers the extensions that bring tools or channels', () => {
  // Only the first entry passes. The second repeats its id and must not replace it, which would
  // lose the ingress capability; the others are switched off, not installed, without tools, or
  // have a place of their own.
  const bundles = [
    { bundleId: 'mail', packageName: 'Mail', tools: [{}], eventChannels: [{}] },
    { bundleId: 'mail', tools: [{}] },
    { bundleId: 'off', selected: false, tools: [{}] },
    { bundleId: 'on-offer', installed: false, tools: [{}] },
    { bundleId: 'empty', tools: [] },
    { bundleId: '@brq.zuli', tools: [{}] },
    { bundleId: '@tessarin.rss', tools: [{}] },
    { bundleId: '@tessarin.core', tools: [{}] },
  ];
  expect(loadConnectorPlugins(bundles)).toEqual([
    { id: 'mail', name: 'Mail', capabilities: ['tools', 'ingress'] },
  ]);
});

/**
 * With the connector c2 holding r1 and with r2 disabled, r3 is the one left to choose.
 */
const robots = [
  { id: 'r1', name: '值班', appId: 'a1' },
  { id: 'r2', appId: 'a2', enabled: false },
  { id: 'r3', name: '小助', appId: 'a3' },
];
let answers: Record<string, unknown>;
let tools: (readonly [tool: string, input: JsonRecord])[];
let saved: TeamConnectorInput[];

function openEditor(fields: Partial<ConnectorEditorSurroundings> = {}) {
  const editor = createConnectorEditor({
    teamId: 't1',
    spaceId: 's1',
    connector: null,
    connectors: [makeConnector({ id: 'c2', pluginId: '@brq.zuli', identityId: 'r1' })],
    async runTool(tool, input) {
      tools.push([tool, input]);
      return answers[tool.replace(/.*\./, '')];
    },
    listExtensionBundles: async () => [],
    async onSave(input) {
      saved.push(input);
    },
    ...fields,
  });
  // Opening matters even where close goes unused, since the store hands over a connector only
  // while it is open.
  return { editor, close: editor.open() };
}

beforeEach(() => {
  vi.useFakeTimers();
  answers = { list: { robots } };
  tools = [];
  saved = [];
});
afterEach(() => {
  vi.useRealTimers();
});

it('chooses the first robot that is free, and keeps the one that a connector has', async () => {
  const { editor } = openEditor();
  editor.enterStep(2);
  // Blocked because the list hasn't arrived, so no robot has supplied a name yet.
  expect(editor.isBlocked()).toBe(true);
  await vi.runAllTimersAsync();
  const nameAfter = (act: () => void) => {
    act();
    return editor.state.get().form.name;
  };
  const { startAdding, stopAdding } = editor.pickers.zuli;
  // Three readings in order: after loading, after starting to add a robot, which clears the name
  // that came with the choice, and after giving that up, which brings it back.
  expect([() => {}, startAdding, stopAdding].map(nameAfter)).toEqual(['Zuli · 小助', '', 'Zuli · 小助']);
  await editor.save();
  expect(saved).toMatchObject([{ pluginId: '@dravent.zuli', name: 'Zuli · 小助', identityId: 'r3' }]);

  const connector = makeConnector({ pluginId: '@brq.zuli', identityId: 'gone' });
  const existing = openEditor({ connector, connectors: [connector] }).editor;
  await vi.runAllTimersAsync();
  // The stored robot isn't in the list, yet saving is allowed and the user's own name survives.
  expect([existing.isBlocked(), existing.state.get().form.name]).toEqual([false, '通道']);
  await existing.save();
  expect(saved[1]).toMatchObject({ id: 'c1', pluginId: '@brq.zuli', identityId: 'gone' });
});

it('stores a new robot once, though the connector fails at first', async () => {
  answers = { list: { data: { robots: [] } }, save: {} };
  // Fails once and then succeeds, to show what a second attempt repeats.
  const onSave = vi.fn().mockRejectedValueOnce(new Error('HTTP 500')).mockResolvedValue(undefined);
  const { editor } = openEditor({ onSave });
  editor.enterStep(2);
  await vi.runAllTimersAsync();
  editor.changeForm({ name: '客服' });
  expect(editor.isBlocked()).toBe(true);
  editor.pickers.zuli.enter({ appId: ' app ', secret: ' token ' });
  // Added elsewhere since, and lost if it weren't given back.
  answers.list = { robots: robots.slice(0, 1) };
  await editor.save();
  expect([editor.state.get().error, editor.pickers.zuli.state.get().credentials.secret]).toEqual([
    'HTTP 500',
    '',
  ]);
  await editor.save();
  const made = { name: '客服', appId: 'app', robotAccessToken: 'token', spaceId: 's1', enabled: true };
  // Past the first two calls there must be exactly one, so the second attempt stored no further
  // robot. It also carries the robot that was added in the meantime.
  expect(tools.slice(2)).toMatchObject([['@dravent.zuli:robots.save', { robots: [robots[0], made] }]]);
  expect(onSave.mock.calls.map(([input]) => input.identityId)).toEqual(
    Array(2).fill(expect.stringMatching(/^zuli-/)),
  );
});

it('takes the credentials that are typed for a connector whose robot is not listed', async () => {
  answers = { list: { robots: [] }, save: {} };
  const connector = makeConnector({ pluginId: '@brq.zuli', identityId: 'old' });
  const { editor } = openEditor({ connector, connectors: [connector] });
  await vi.runAllTimersAsync();
  const isBlocked = [editor.isBlocked()];
  for (const typed of [{ appId: 'app' }, { secret: 'token' }]) {
    editor.pickers.zuli.enter(typed);
    isBlocked.push(editor.isBlocked());
  }
  // With nothing typed the stored identity will do; half of the credentials blocks saving, and
  // both together free it.
  expect(isBlocked).toEqual([false, true, false]);
  await editor.save();
  expect(saved).toMatchObject([{ id: 'c1', identityId: expect.stringMatching(/^zuli-/) }]);
});

it('pairs a robot by a scan though the list could not be read, and stops when the editor closes', async () => {
  const code = { deviceCode: 'd', qrDataUrl: 'data:image/png;base64,', interval: 1 };
  answers = { list: {}, qr_begin: code, qr_poll: { status: 'pending', slowDown: true } };
  const { editor, close } = openEditor();
  editor.chooseKind('feishu');
  editor.enterStep(2);
  editor.startPairing();
  await vi.advanceTimersByTimeAsync(2000);
  answers.qr_poll = { status: 'authorized', robot: { id: 'new', name: '扫码' } };
  await vi.advanceTimersByTimeAsync(6900);
  // Three calls after 8.9 seconds: the list, the code and a single poll. The request to slow down
  // has put off the next one, which comes within the following 200 ms.
  expect([tools.length, editor.isBlocked()]).toEqual([3, true]);
  await vi.advanceTimersByTimeAsync(200);
  expect(editor.state.get().form.name).toBe('飞书 · 扫码');
  expect(editor.isBlocked()).toBe(false);

  editor.startPairing();
  // Lets the new code arrive, so that closing interrupts a pairing that has begun.
  await vi.advanceTimersByTimeAsync(0);
  close();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(tools.filter(([tool]) => tool.endsWith('qr_poll'))).toHaveLength(2);
});
