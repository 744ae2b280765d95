/*
 * Drives the settings panel with real clicks and keys in a browser, against a scripted service
 * that holds one team. `Settings` plays the page around the panel: what `onChanged` reports comes
 * back as the `team` prop. The first test holds a save open to see what the undo button does
 * meanwhile; the second renames the group, adds a member and changes the lead.
 */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Team } from '../../../shared/api/team_records';
import { scriptBridge } from '../../data/testing/scripted_bridge';
import '../../design/design.css';
import { setAppLocale } from '../../stores/locale_store';
import { findAccessProblems } from '../testing/access_problems';
import { createGroupService } from '../testing/group_service';
import { ProjectGroupSettingsPanel } from './project_group_settings_panel';

const team: Team = {
  id: 't1',
  title: '编辑部',
  assetFolder: '/shared',
  members: [
    { id: 'a', agentId: 'agent_a', title: '主编', description: '', isLead: true },
    { id: 'b', agentId: 'agent_b', title: '校对', description: '' },
  ],
};
/**
 * The index picks a letter from 'abc', so 陈 becomes agent_c, the one agent outside the team and
 * therefore the only candidate in the picker.
 */
const profiles = ['林', '周', '陈'].map((name, index) => ({ id: `agent_${'abc'[index]}`, name }));

function Settings() {
  const [shown, setShown] = useState(team);
  return (
    <ProjectGroupSettingsPanel
      spaceId="s1"
      team={shown}
      teams={[shown]}
      profiles={profiles}
      profilesLoaded
      experts={{}}
      hasActiveRuns={false}
      onChanged={setShown}
      onDeleted={() => {}}
      onBackToCanvas={() => {}}
    />
  );
}

it('takes back the change that the button names when it is pressed, and saves what is being typed', async () => {
  const { members, requireTeam } = createGroupService([team], ['/shared']);
  // Does nothing until `updateTeam` puts the resolver of the waiting save here.
  let save = () => {};
  const updateTeam: typeof members.updateTeam = async (input) => {
    // Holds back this one title, which keeps the panel busy until `save()` is called; other saves
    // go straight through.
    if (input.title === '新编辑部') await new Promise<void>((resolve) => (save = resolve));
    return members.updateTeam(input);
  };
  scriptBridge({ ...members, updateTeam });
  const place = document.body.appendChild(document.createElement('main'));
  const root = createRoot(place);
  root.render(<Settings />);
  const [title, duties] = [page.getByTestId('group-title-input'), page.getByTestId('group-duties-textarea')];
  await duties.fill('旧职责');
  await userEvent.tab();
  const undo = page.getByTestId('settings-undo-btn');
  await expect.element(undo).toHaveAccessibleName('撤销：修改项目组职责');
  await title.fill('新编辑部');
  // Taking the focus from the title field starts its save, which now waits.
  undo.element().focus();
  // Presses the space bar and keeps it down. The button is busy, so this press must do nothing.
  await userEvent.keyboard('{ >}');
  save();
  await expect.element(undo).toHaveAccessibleName('撤销：修改项目组名称');
  // Lets the key go after the button has come to name the title change. If the release counted as
  // a press, the new title would be lost.
  await userEvent.keyboard('{/ }');
  await duties.fill('校对全部文稿');
  await userEvent.tab();
  await expect
    .poll(() => requireTeam('t1'))
    .toMatchObject({ title: '新编辑部', description: '校对全部文稿' });

  await title.fill('文稿部');
  // The title is still unsaved here. The first click takes back the duties and then saves the
  // title; the second must not take that title back.
  await undo.dblClick({ delay: 100 });
  await expect.poll(() => requireTeam('t1')).toMatchObject({ title: '文稿部', description: '旧职责' });
  // The next test finds its elements by the same test ids, so this panel has to be gone.
  root.unmount();
  place.remove();
});

it('renames the group, adds a member and gives it another lead', async () => {
  await page.viewport(1000, 700);
  setAppLocale('zh-CN');
  const service = createGroupService([team], ['/shared']);
  scriptBridge(service.members);
  const place = document.body.appendChild(document.createElement('main'));
  createRoot(place).render(<Settings />);

  const title = page.getByTestId('group-title-input');
  await title.fill('新编辑部');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByTestId('settings-saved-status')).toHaveTextContent('已保存 · 项目组名称');
  await title.fill('不要了');
  await userEvent.keyboard('{Escape}');
  await expect.element(title).toHaveValue('新编辑部');
  await page.getByTestId('settings-undo-btn').click();
  // The anchor matters, since 新编辑部 contains 编辑部 as well.
  await expect.element(page.getByTestId('settings-group-summary')).toHaveTextContent(/^编辑部/);
  expect(await findAccessProblems(place)).toEqual([]);

  await page.getByTestId('settings-nav-members').click();
  await page.getByTestId('members-add-btn').click();
  await page.getByRole('button', { name: '将待命成员 陈 加入本组' }).click();
  await expect.element(page.getByText('本空间全部智能体均已进组任职')).toBeVisible();
  await page.getByTestId('member-picker-close-btn').click();

  await page.getByTestId('member-row-b').hover();
  await page.getByTestId('member-promote-btn-b').click();
  await page.getByTestId('confirm-set-principal').click();
  await expect.element(page.getByTestId('member-principal-badge-b')).toBeVisible();
  const rows = page.getByTestId('members-roster-list').getByRole('listitem');
  // The first button of a row is the one that spans it, and its label gives the order: the new
  // lead, then the others as stored.
  expect(rows.elements().map((row) => row.querySelector('button')?.getAttribute('aria-label'))).toEqual([
    '编辑 周 的任职',
    '编辑 林 的任职',
    '编辑 陈 的任职',
  ]);
  expect(service.requireTeam('t1').members?.find(({ isLead }) => isLead)?.id).toBe('b');
  expect(await findAccessProblems(place)).toEqual([]);
});
