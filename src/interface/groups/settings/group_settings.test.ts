/*
 * Runs the group settings store against an in-memory group service and checks both the store's
 * state and what the service has saved. The tests cover the order of writes, undo, drafts that
 * meet newer copies, folder checks and refusals. Each test opens its own settings through
 * openSettings, which also records the update requests and can replace single client calls. Timers
 * are faked, so notices expire only when a test moves the clock.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { daemonFailures, Failure } from '../../../shared/api/failure';
import type { Team } from '../../../shared/api/team_records';
import { createGroupService } from '../testing/group_service';
import { createGroupSettings, type GroupSettingsClient, SAVED_NOTICE_MS } from './group_settings';

const team: Team = {
  id: 't1',
  title: '旧名',
  description: '',
  assetFolder: '/old',
  members: [
    { id: 'a', agentId: 'agent_a', title: '主编', description: '', isLead: true },
    { id: 'b', agentId: 'agent_b', title: '校对', description: '' },
  ],
};

/**
 * The given changes are spread last and so replace the default calls, including the recording
 * updateTeam.
 */
function openSettings(changes: Partial<GroupSettingsClient> = {}) {
  // "/new" and "/new " are two separate folders here, which the binding tests rely on.
  const service = createGroupService([team], ['/old', '/new', '/new ']);
  const requests: object[] = [];
  const client = {
    ...service.members,
    chooseProjectDirectory: async () => null,
    getTeam: async (_spaceId: string, teamId: string) => service.requireTeam(teamId),
    async updateTeam({ spaceId, teamId, ...values }: Parameters<GroupSettingsClient['updateTeam']>[0]) {
      // Space and group ids are left out, so that tests compare only the changed values.
      requests.push(values);
      return service.members.updateTeam({ spaceId, teamId, ...values });
    },
    ...changes,
  };
  const settings = createGroupSettings('s1', team, client);
  settings.open(() => {});
  // Writes to the service directly, as another window would: the settings are not told and
  // requests does not record it.
  const changeElsewhere = (values: object) =>
    service.members.updateTeam({ spaceId: 's1', teamId: 't1', ...values });
  // A function rather than a value, so that each call reads the group as it is at that moment.
  return { settings, requests, changeElsewhere, saved: () => service.requireTeam('t1') };
}

beforeEach(() => {
  vi.useFakeTimers();
});

it('writes one change after another and ends where the user ended', async () => {
  const { settings, requests, saved } = openSettings();
  settings.typeTitle(' 新名 ');
  settings.typeDescription('校对全部文稿');
  // Five calls start without waiting for one another, yet four requests follow: by the second
  // commitTitle the name is already saved. The switch still sends both changes, in order.
  await Promise.all([
    settings.commitTitle(),
    settings.setEnabled(false),
    settings.setEnabled(true),
    settings.commitTitle(),
    settings.commitDescription(),
  ]);
  expect(requests).toEqual([
    { title: '新名' },
    { enabled: false },
    { enabled: true },
    { description: '校对全部文稿' },
  ]);
  expect(saved()).toMatchObject({ title: '新名', description: '校对全部文稿', enabled: true });
  expect(settings.state.get()).toMatchObject({
    draft: { title: '新名', description: '校对全部文稿', enabled: true },
    savedMessage: '已保存 · 项目组职责',
    busyKey: null,
  });
  vi.advanceTimersByTime(SAVED_NOTICE_MS);
  expect(settings.state.get().savedMessage).toBe('');

  // Only the latest change, the duties, is taken back; lastUndo is then null, so the earlier ones
  // cannot be undone in turn.
  expect(await settings.undoLastChange()).toBe(true);
  expect(saved().description).toBe('');
  expect(settings.state.get()).toMatchObject({ lastUndo: null, savedMessage: '已撤销 · 修改项目组职责' });
});

// Giving up a draft is itself a change that can be undone, although nothing was ever saved.
it('takes back that the user has given up duties', async () => {
  const { settings } = openSettings();
  const duties = () => settings.state.get().draft.description;
  settings.typeDescription('校对全部文稿');
  settings.resetDescriptionDraft();
  expect(duties()).toBe('');
  await settings.undoLastChange();
  expect(duties()).toBe('校对全部文稿');
});

it('takes back one change below what is typed into the same fields', async () => {
  const { settings, saved } = openSettings();
  settings.typeTitle('新名');
  await settings.commitTitle();
  // Deliberately not awaited, so that the next name is typed while the undo is still running. The
  // server gets the old name and the field keeps the new typing.
  const undone = settings.undoLastChange();
  settings.typeTitle('第三');
  expect([await undone, saved().title, settings.state.get().draft.title]).toEqual([true, '旧名', '第三']);

  settings.typeDescription('放弃的');
  settings.resetDescriptionDraft();
  settings.typeDescription('后来的');
  // The abandoned text goes back to the server, while the field keeps what was typed after it.
  await settings.undoLastChange();
  expect([saved().description, settings.state.get().draft.description]).toEqual(['放弃的', '后来的']);
});

it('saves to its own group what was confirmed before another one was opened', async () => {
  const { settings, saved } = openSettings();
  settings.typeTitle('新名');
  settings.typeDescription('新职责');
  settings.commitTitle();
  // Closes while the name is still being saved. The duties were typed but never committed by the
  // test, so it is closing that has to save them.
  settings.close();
  await vi.runAllTimersAsync();
  expect(saved()).toMatchObject({ title: '新名', description: '新职责' });
});

it('refuses an empty name and keeps what the user types while a newer copy arrives', async () => {
  const { settings, requests } = openSettings();
  settings.typeTitle('  ');
  expect(await settings.commitTitle()).toBe(false);
  expect(settings.state.get()).toMatchObject({
    titleError: '项目组名称不能为空。',
    error: { about: 'title' },
  });
  settings.typeTitle('草稿');
  expect(settings.state.get()).toMatchObject({ titleError: '', error: null });

  // The name has an unsaved draft and keeps it, while the untouched duties take the newer text.
  // Resetting the name then leads to the newer title, not to the one at opening.
  settings.sync({ ...team, title: '别处改名', description: '别处写的职责' });
  expect(settings.state.get().draft).toEqual({ title: '草稿', description: '别处写的职责', enabled: true });
  settings.resetTitleDraft();
  expect(settings.state.get().draft.title).toBe('别处改名');
  expect(requests).toEqual([]);
});

// A path that exists exactly as typed is bound with its space; " /new" does not exist, so its
// trimmed form is used.
it.each([
  ['/new ', '/new '],
  [' /new', '/new'],
])('binds for the folder %j %j', async (typed, bound) => {
  const { settings, saved } = openSettings();
  settings.typeAssetFolder(typed);
  expect([await settings.commitAssetFolder(), saved().assetFolder]).toEqual([true, bound]);
});

// The undo would overwrite a newer name, so it is refused and the offer is dropped.
it('undoes nothing that another window has changed since', async () => {
  const { settings, saved, changeElsewhere } = openSettings();
  settings.typeTitle('新名');
  await settings.commitTitle();
  await changeElsewhere({ title: '更新的名称' });
  expect(await settings.undoLastChange()).toBe(false);
  expect([saved().title, settings.state.get().lastUndo]).toEqual(['更新的名称', null]);
});

it('binds only a folder that is there, and undoes it only while the old one is', async () => {
  // A set the test can change, so that a folder can vanish and return between calls.
  const folders = new Set(['/old', '/new']);
  const { settings, saved } = openSettings({ isDirectory: async (path) => folders.has(path) });
  settings.typeAssetFolder('/nowhere');
  expect(await settings.commitAssetFolder()).toBe(false);
  expect(settings.state.get().assetFolderError).toMatch('不是可用目录');
  // Only "/new" exists in this set, so the trailing space is dropped, unlike in the test above.
  settings.typeAssetFolder('/new ');
  expect(await settings.commitAssetFolder()).toBe(true);
  expect(settings.state.get()).toMatchObject({ assetFolderDraft: '/new', assetFolderLocalExists: true });

  folders.delete('/old');
  // A refused undo stays available: once the old folder is back, the same call succeeds.
  expect(await settings.undoLastChange()).toBe(false);
  expect(settings.state.get().error?.text).toBe('原共享目录已不可用，无法撤销。');
  folders.add('/old');
  expect(await settings.undoLastChange()).toBe(true);
  expect(saved().assetFolder).toBe('/old');
});

it('explains a refusal, puts the switch back and goes on with the next change', async () => {
  const { settings, saved } = openSettings({
    // Fails each group update, while the member calls still reach the service.
    async updateTeam() {
      throw new Failure('HTTP 400', { code: daemonFailures.groupDisabled });
    },
  });
  // Both are started together to show that the refused first change does not hold up the second.
  const [isSwitched, hasNewLead] = await Promise.all([
    settings.setEnabled(false),
    settings.setPrincipal('b'),
  ]);
  expect([isSwitched, hasNewLead]).toEqual([false, true]);
  expect(settings.state.get().draft.enabled).toBe(true);
  expect(saved().members?.map(({ isLead }) => isLead)).toEqual([false, true]);
  // By now b is the lead, and agent_a in the next call is already a member.
  expect(await settings.removeMember('b')).toBe(false);
  expect(await settings.addMember({ id: 'agent_a', name: 'A', post: 'A' }, new Set())).toBe(false);
  // The first call repeats the member's present title and description and succeeds; the second
  // changes the title and meets the refusal.
  expect(await settings.saveMember('a', '安娜', { title: '主编', description: '' })).toBe(true);
  expect(await settings.saveMember('a', '安娜', { title: '总编', description: '' })).toBe(false);
  expect(settings.state.get().error?.text).toMatch('本项目组已停用');
});
