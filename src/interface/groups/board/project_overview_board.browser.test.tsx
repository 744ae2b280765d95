/*
 * Takes the board through one continuous user story in a browser page, with the calls to the
 * daemon going to a scripted bridge. Overview plays the parent: it holds the team list and the
 * dialog's open state, and puts a created team back into the board. The steps build on one
 * another, so each expectation about the cards relies on the arrangement that the steps before it
 * left.
 */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { Team } from '../../../shared/api/team_records';
import { createTeam } from '../../data/team_operations';
import { scriptBridge } from '../../data/testing/scripted_bridge';
import '../../design/design.css';
import { setAppLocale } from '../../stores/locale_store';
import { CreateProjectGroupDialog } from '../creation/create_project_group_dialog';
import { findAccessProblems } from '../testing/access_problems';
import { createGroupService } from '../testing/group_service';
import { boardLayoutKey } from './board_layout';
import { ProjectOverviewBoard } from './project_overview_board';

const ignore = () => {};
/**
 * Collects ids for the whole run. The last step expects exactly one entry, which also shows that
 * the drags before it opened no card.
 */
const opened: string[] = [];

function Overview({ stored }: { stored: readonly Team[] }) {
  const [teams, setTeams] = useState(stored);
  const [isCreating, setCreating] = useState(false);
  return (
    <>
      <ProjectOverviewBoard
        teams={teams}
        plansByTeamId={{}}
        liveActionsByTeamId={{}}
        profiles={[]}
        experts={{}}
        loading={false}
        error=""
        listError=""
        renameId={null}
        renameDraft=""
        saving={false}
        onOpenTeam={({ id }) => opened.push(id)}
        onOpenSettings={ignore}
        onBeginRename={ignore}
        onRenameDraft={ignore}
        onSaveRename={ignore}
        onCancelRename={ignore}
        onCreate={() => setCreating(true)}
        onRetry={ignore}
      />
      <CreateProjectGroupDialog
        open={isCreating}
        onOpenChange={setCreating}
        onCreate={async (input) => {
          const team = await createTeam({ ...input, spaceId: 's1' });
          // Reached only when createTeam succeeds. The functional update appends to the latest
          // list, not to the one that was current when the request began.
          setTeams((others) => [...others, team]);
        }}
      />
    </>
  );
}

it('creates a group, drags cards between sections and opens them', async () => {
  await page.viewport(1000, 700);
  setAppLocale('zh-CN');
  // Ids equal titles, so a test id such as project-group-card-开发甲 can be written straight from the
  // name.
  const teams = ['开发甲', '开发乙', '客服'].map((title) => ({ id: title, title, spaceId: 's1' }));
  const service = createGroupService(teams, ['/shared']);
  const bridge = scriptBridge(service.members);
  const place = document.body.appendChild(document.createElement('main'));
  createRoot(place).render(<Overview stored={teams} />);

  await page.getByTestId('overview-create-flow').click();
  const title = page.getByTestId('workflow-title-input');
  const folder = page.getByTestId('workflow-asset-folder-input');
  await title.fill('代码审查');
  await folder.fill('/nowhere');
  await page.getByTestId('workflow-create-submit').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('共享目录必须是本机已有目录。');
  await folder.fill(' /shared ');
  await title.click();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  // One call in total: the attempt with /nowhere never got as far as createTeam, and the folder
  // typed with spaces around it arrives trimmed.
  expect(bridge.calls.filter(([member]) => member === 'createTeam')).toEqual([
    ['createTeam', { title: '代码审查', description: '', assetFolder: '/shared', spaceId: 's1' }],
  ]);

  // Reads the headings in document order, so the comparisons check the order of the cards as well
  // as their group. The result is a snapshot, which is why callers poll it.
  const cardsOf = (groupId: string) =>
    page
      .getByTestId(`flow-group-section-${groupId}`)
      .getByRole('article')
      .elements()
      .map((card) => card.querySelector('h2')?.textContent);
  await expect.poll(() => cardsOf('grp_dev')).toEqual(['开发甲', '开发乙', '代码审查']);

  await page.getByTestId('overview-group-manage-menu').click();
  await page.getByTestId('overview-board-edit-toggle').click();
  const first = page.getByTestId('project-group-card-开发甲');
  await userEvent.dragAndDrop(first, page.getByTestId('project-group-card-开发乙'));
  // Dropped on its right neighbour, the first card lands behind it, while the third keeps its
  // place.
  await expect.poll(() => cardsOf('grp_dev')).toEqual(['开发乙', '开发甲', '代码审查']);
  // A drop on a tab appends: the card follows 客服, which was there already.
  await userEvent.dragAndDrop(first, page.getByTestId('overview-group-tab-grp_ops'));
  await expect.poll(() => cardsOf('grp_ops')).toEqual(['客服', '开发甲']);
  // The arrangement is stored under a key made from the space id. Only these two entries are
  // compared, so others may be present.
  expect(JSON.parse(localStorage.getItem(boardLayoutKey('s1')) ?? '').teamGroupMap).toMatchObject({
    开发甲: 'grp_ops',
    开发乙: 'grp_dev',
  });

  await first.click();
  expect(opened).toEqual(['开发甲']);
  expect(await findAccessProblems(place)).toEqual([]);
});
