/*
 * Checks reading a form spec from settings, the editing, merging and saving of its rows, and the
 * pairing of a robot by QR code. openForm() and scan() put the code under test on top of a runTool
 * mock that answers from a table or a queue, so a test can alter the table between load and save
 * to play another window. The form tests mostly compare the last payload sent to the save tool;
 * the scan tests run on fake timers and also count the timers left.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { JsonRecord } from '../../../shared/api/json_record';
import feishu from '../../../shared/extensions/@dravent.feishu/manifest.json';
import { createRobotQr } from './robot_qr';
import { createSettingsForm, hasStoredSecret } from './settings_form';
import { readSettingsForm } from './settings_form_spec';

const field = (name: string, props: JsonRecord = {}, type = 'Input') => ({ type, props: { name, ...props } });
const tools = { loadTool: '@a.b:load', saveTool: '@a.b:save' };
const genericSettings = {
  ...tools,
  spec: {
    elements: {
      user: field('user', { label: 'User' }),
      apiKey: field('apiKey', { type: 'password' }),
      apiSecret: field('apiSecret', { type: 'password' }),
      note: { type: 'Text' },
      on: field('on', {}, 'Switch'),
    },
  },
};

function openForm(settings: JsonRecord, answers: Record<string, unknown>) {
  const spec = readSettingsForm(settings);
  if (!spec) throw new Error('No form');
  // Looks the answer up at call time, so changes to the table count from the next call on; an
  // Error in it is thrown, and a tool without an entry gets undefined.
  const runTool = vi.fn(async (tool: string, _input?: JsonRecord) => {
    const answer = answers[tool];
    if (answer instanceof Error) throw answer;
    return answer;
  });
  return { form: createSettingsForm(spec, runTool), runTool };
}

it('reads the form of a manifest', () => {
  expect(readSettingsForm(feishu.settings)).toMatchObject({
    ...{ kind: 'feishu', listName: 'robots', title: '飞书机器人' },
    fields: ['name', 'id', 'appId', 'domain', 'appSecret', 'enabled'].map((name) => ({ name })),
  });
  // The Text element is no input and must be absent, as toMatchObject also compares array lengths;
  // a field without a label takes its name.
  expect(readSettingsForm(genericSettings)).toMatchObject({
    ...{ kind: 'generic', listName: 'items', title: '' },
    fields: [
      { name: 'user', label: 'User', kind: 'text' },
      { name: 'apiKey', label: 'apiKey', kind: 'password' },
      { name: 'apiSecret', kind: 'password' },
      { name: 'on', kind: 'switch' },
    ],
  });
  // Without a save tool there is no form, while both tools without a spec are enough for one; its
  // list name is then the first part of statePath.
  expect(readSettingsForm({ loadTool: 'only' })).toBeNull();
  expect(readSettingsForm({ ...tools, statePath: '/a/b' })?.listName).toBe('a');
});

it('sends back what it does not show, and of the secrets only those that were typed', async () => {
  // hasApiKey decides for apiKey; apiSecret has no such flag, so its empty string counts as not
  // stored.
  const stored = { user: 'ann', hidden: [1], hasApiKey: true, apiSecret: '' };
  const { form, runTool } = openForm(genericSettings, {
    '@a.b:load': { items: [stored, 'no entry', 3] },
    '@a.b:save': {},
  });
  expect(await form.save()).toBe(false); // Nothing has been read: the extension would delete what is missing.
  await form.load();
  const [row] = form.state.get().rows;
  if (!row) throw new Error('No row');
  expect([hasStoredSecret(row, 'apiKey'), hasStoredSecret(row, 'apiSecret')]).toEqual([true, false]);
  form.changeValue(row.key, 'user', 'bob');
  form.changeSecret(row.key, 'apiKey', '   ');
  form.changeSecret(row.key, 'apiSecret', ' s3 ');
  expect(await form.save()).toBe(true);
  expect(runTool.mock.lastCall).toEqual([
    '@a.b:save',
    { items: [{ ...stored, user: 'bob', apiSecret: 's3' }] },
  ]);
});

it('takes an entry that the extension has added beside those that are still being edited', async () => {
  const answers = { '@a.b:load': { items: [{ id: 'a', user: 'ann' }, { id: 'b' }] } };
  const { form } = openForm(genericSettings, answers);
  await form.load();
  const [first, second] = form.state.get().rows;
  // Keys count from 1, so the fallback 0 would match no row.
  form.changeValue(first?.key ?? 0, 'user', 'bob');
  form.removeRow(second?.key ?? 0);
  answers['@a.b:load'].items.push({ id: 'c' });
  await form.takeAdded();
  // Entry b is still in the fresh answer, but it pairs with a row known from the load, so it isn't
  // taken for a new one; only c is.
  expect(form.state.get().rows.map(({ values }) => values)).toEqual([{ id: 'a', user: 'bob' }, { id: 'c' }]);
  expect(form.hasChanges()).toBe(true);
});

it('saves its own changes only, and keeps what another window has saved meanwhile', async () => {
  const list = (...items: JsonRecord[]) => ({ items });
  const answers = {
    '@a.b:load': list({ id: 'a', user: 'ann', on: true }, { id: 'b' }, { id: 'c' }),
    '@a.b:save': {},
  };
  const { form, runTool } = openForm(genericSettings, answers);
  await form.load();
  const [first, second] = form.state.get().rows;
  form.changeValue(first?.key ?? 0, 'user', 'bob');
  form.removeRow(second?.key ?? 0);
  // Against the loaded list, on has changed in a, c is gone and d is new. The user's own edits are
  // the name bob and the removal of b, so the payload joins both sides.
  answers['@a.b:load'] = list({ id: 'a', user: 'ann', on: false }, { id: 'b' }, { id: 'd' });
  expect(await form.save()).toBe(true);
  expect(runTool.mock.lastCall?.[1]).toEqual(list({ id: 'a', user: 'bob', on: false }, { id: 'd' }));
});

it('keeps what another window has done to entries without an id', async () => {
  const list = (...users: string[]) => ({ items: users.map((user) => ({ user })) });
  const answers = { '@a.b:load': list('ann', 'ben', 'cleo'), '@a.b:save': {} };
  const { form, runTool } = openForm(genericSettings, answers);
  await form.load();
  const [, second, third] = form.state.get().rows;
  form.changeValue(second?.key ?? 0, 'user', 'bob');
  form.removeRow(third?.key ?? 0);
  // Ben and cleo pair by equal values. That leaves ann and dora, one on each side, which pair by
  // place: the untouched ann row takes dora's values, the edited ben row stays bob, and the
  // removed cleo doesn't return.
  answers['@a.b:load'] = list('ben', 'cleo', 'dora');
  expect(await form.save()).toBe(true);
  expect(runTool.mock.lastCall?.[1]).toEqual(list('dora', 'bob'));
});

it('deletes no entry because the extension left its list out of one answer', async () => {
  const answers: Record<string, JsonRecord> = {
    '@a.b:load': { items: [{ id: 'a' }, { id: 'b' }] },
    '@a.b:save': {},
  };
  const { form, runTool } = openForm(genericSettings, answers);
  await form.load();
  form.changeValue(form.state.get().rows[0]?.key ?? 0, 'user', 'bob');
  // An answer without items counts as no change, so b is still sent; an empty list would have
  // dropped it.
  answers['@a.b:load'] = {};
  expect(await form.save()).toBe(true);
  expect(runTool.mock.lastCall?.[1]).toEqual({ items: [{ id: 'a', user: 'bob' }, { id: 'b' }] });
});

it('writes nothing after a failed read', async () => {
  const { form, runTool } = openForm(genericSettings, { '@a.b:load': new Error('down') });
  await form.load();
  expect(await form.save()).toBe(false);
  expect(runTool).toHaveBeenCalledTimes(1);
});

it('names a robot after its app, unless the user named it', async () => {
  const { loadTool, saveTool } = feishu.settings;
  const { form, runTool } = openForm(feishu.settings, {
    [loadTool]: {
      robots: [
        { id: 'a', appId: 'a' },
        { id: 'own', appId: 'b' },
      ],
    },
  });
  await form.load();
  // Id a equals the app id it was loaded with, so it follows to new; own differs from b and stays.
  for (const { key } of form.state.get().rows) form.changeValue(key, 'appId', 'new');
  form.addRow();
  expect(await form.save()).toBe(false);
  expect(form.state.get().saveError).toContain('#3');
  form.removeRow(form.state.get().rows[2]?.key ?? 0);
  expect(await form.save()).toBe(true);
  expect(runTool.mock.lastCall).toEqual([
    saveTool,
    {
      robots: [
        { id: 'new', appId: 'new' },
        { id: 'own', appId: 'new' },
      ],
    },
  ]);
});

describe('adding a robot by a scan', () => {
  // The fake timers also replace Date, from which the expiry and the countdown are worked out.
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  const begun = { deviceCode: 'd', qrDataUrl: 'data:image/png;base64,', interval: 1, expireIn: 40 };
  function scan(polls: JsonRecord[], begin: JsonRecord = begun) {
    const onAdded = vi.fn(async () => {});
    const runTool = vi.fn(async (tool: string) => ({
      data: tool.endsWith('begin') ? begin : (polls.shift() ?? { status: 'pending' }),
    }));
    return { qr: createRobotQr({ runTool, onAdded }), onAdded, runTool };
  }

  it('polls at the asked pace until the robot is there', async () => {
    const { qr, onAdded, runTool } = scan([{ slowDown: true }, {}, { status: 'authorized' }]);
    await qr.start();
    expect(qr.state.get()).toMatchObject({ code: { address: '' }, secondsLeft: 40 });
    // The interval of 1 is raised to 2 s. The first poll at 2 s asks to slow down, so the second
    // comes 7 s later, at 9 s; its empty answer counts as pending, and the third at 11 s is
    // authorized. At 8.999 s there have been the begin call and one poll.
    await vi.advanceTimersByTimeAsync(2000);
    await vi.advanceTimersByTimeAsync(6999);
    expect(runTool).toHaveBeenCalledTimes(2);
    await vi.advanceTimersByTimeAsync(2001);
    expect(onAdded).toHaveBeenCalledOnce();
    expect(qr.state.get()).toMatchObject({ code: null, secondsLeft: null, error: null });
    expect(vi.getTimerCount()).toBe(0);
  });

  it.each([
    ['an expired code', [], begun, '二维码已过期'],
    ['a refusal', [{ status: 'failed', error: 'refused' }], begun, 'refused'],
    ['no picture', [], { deviceCode: 'd', qrDataUrl: 'https://a/b.png' }, '插件没有返回二维码'],
  ])('ends with %s', async (_case, polls, begin, error) => {
    const { qr, onAdded } = scan(polls, begin);
    await qr.start();
    // Longer than the 40 s of validity plus the pause to the next poll, where the expiry is
    // noticed.
    await vi.advanceTimersByTimeAsync(60_000);
    expect(qr.state.get().error).toContain(error);
    expect(onAdded).not.toHaveBeenCalled();
    expect(vi.getTimerCount()).toBe(0);
  });

  it('drops the answer to a run that was given up', async () => {
    const { qr } = scan([]);
    const starting = qr.start();
    // The begin call has been made but start() is still awaiting it, so its answer arrives in an
    // outdated run.
    qr.cancel();
    await starting;
    expect(qr.state.get()).toMatchObject({ code: null, isGenerating: false });
  });
});
