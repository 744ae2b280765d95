/*
 * Drives the knowledge workspace in a real browser, against a scripted bridge and a knowledge
 * service that keeps its documents in the test. A test sets the viewport, scripts the bridge, and
 * only then renders, because the workspace starts to read as soon as it is mounted. From there it
 * acts through test ids and polls, since saving, reloading and scrolling all end some time after
 * the click. The tests cover a refused save, the life of a document with its versions and drafts,
 * and the scroll position of a long comparison.
 */
import { useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { scriptBridge } from '../../data/testing/scripted_bridge';
import '../../design/design.css';
import { setAppLocale } from '../../stores/locale_store';
import { findAccessProblems } from '../testing/access_problems';
import { createKnowledgeService } from '../testing/knowledge_service';
import { TeamKnowledgeWorkspace } from './team_knowledge_workspace';

/**
 * Stands in for the parent that owns the selection: the workspace reports a document id and sees
 * it as selected only once it comes back through the prop.
 */
function Knowledge({ teamId }: { teamId: string }) {
  const [docId, setDocId] = useState<string | null>(null);
  return (
    <div style={{ height: '100vh' }}>
      <TeamKnowledgeWorkspace
        team={{ id: teamId }}
        spaceId="s1"
        selectedDocId={docId}
        onSelectedDocIdChange={setDocId}
        onOpenGoal={() => {}}
      />
    </div>
  );
}

/**
 * Set by openKnowledge and unmounted after the test, so a test may open the workspace once; a
 * second call would lose hold of the first root.
 */
let root: Root;
function openKnowledge(teamId: string): HTMLElement {
  const place = document.body.appendChild(document.createElement('main'));
  root = createRoot(place);
  root.render(<Knowledge teamId={teamId} />);
  return place;
}
afterEach(() => root.unmount());

/**
 * Locators look up their element at each use, so they can be made here before anything is
 * rendered, and still hold when the form is replaced.
 */
const save = page.getByTestId('knowledge-save-btn');
const content = page.getByTestId('knowledge-content-textarea');
const notice = page.getByTestId('knowledge-editor-notice');
/**
 * The last child of a row holds its text; the first holds the sign, which is left out here.
 */
const diffRows = (kind: string) =>
  [...document.querySelectorAll(`[data-diff-kind="${kind}"]`)].map(
    (row) => row.lastElementChild?.textContent,
  );

it('tells beside "Save" why a version was refused, and leaves the form its room', async () => {
  await page.viewport(960, 480);
  const text = { kind: 'sop', loadMode: 'always', contentMd: 'Ships at night' } as const;
  const { members } = createKnowledgeService([{ docId: 'd', title: 'Harbour', ...text }]);
  scriptBridge({
    ...members,
    // Must follow the spread, or the working member of the service would replace it.
    updateTeamKnowledgeDoc: async () => {
      // 18 characters, 90 times, make 1620: long enough to push the form away if the message took
      // its room from it.
      throw new Error('The disk is full. '.repeat(90));
    },
  });
  openKnowledge('t2');
  const summary = page.getByTestId('knowledge-change-summary');
  await summary.fill('why');
  summary.element().scrollIntoView({ block: 'end' });
  // Measured after the scroll and before Enter, so that a later difference comes from the message
  // alone.
  const before = summary.element().getBoundingClientRect().top;
  await userEvent.keyboard('{Enter}');
  const failure = page.getByTestId('knowledge-editor-error');
  await expect.element(failure).toBeInTheDocument();
  // elementFromPoint gives what is topmost at a point, so a covered or scrolled-away message
  // counts as not seen. For hasRoom something must be found at half the height: with nothing there
  // the chain gives undefined, which is not null. One reading has to satisfy all three.
  const look = () => {
    const { x, y } = failure.element().getBoundingClientRect();
    return {
      isSeen: failure.element().contains(document.elementFromPoint(x + 5, y + 5)),
      movesForm: Math.abs(summary.element().getBoundingClientRect().top - before) > 1,
      hasRoom: document.elementFromPoint(x + 5, innerHeight / 2)?.closest('header') === null,
    };
  };
  await expect.poll(look).toEqual({ isSeen: true, movesForm: false, hasRoom: true });
});

it('keeps every version of a document, compares them and brings one back', async () => {
  await page.viewport(1400, 900);
  // The messages expected below are the Chinese ones.
  setAppLocale('zh-CN');
  const service = createKnowledgeService();
  const bridge = scriptBridge(service.members);
  const place = openKnowledge('t1');

  await page.getByTestId('knowledge-empty-create-btn').click();
  await page.getByTestId('knowledge-title-input').fill('发布');
  await content.fill('测试\n发布\n');
  await save.click();
  // The first save is refused because the trigger is still empty; the same form then saves as v1.
  await expect.element(page.getByTestId('knowledge-editor-error')).toHaveTextContent(/必须填写/);
  await page.getByTestId('knowledge-trigger-input').fill('发布前');
  await save.click();
  await expect.element(notice).toHaveTextContent('已创建 v1');

  await expect.element(save).toBeDisabled();
  await content.fill('测试\n通知\n发布');
  await page.getByTestId('knowledge-change-summary').fill('先通知');
  await save.click();
  await expect.element(notice).toHaveTextContent('已保存至 v2');

  await page.getByTestId('knowledge-history-toggle').click();
  // The break at the end of v1 begins no further line, so two lines stand against three and only
  // the middle one is new.
  await expect.poll(() => [diffRows('equal'), diffRows('add')]).toEqual([['测试', '发布'], ['通知']]);
  expect(await findAccessProblems(place)).toEqual([]);
  await content.fill('未保存');
  await page.getByTestId('knowledge-rollback-v1').click();
  await page.getByTestId('btn-keep-editing').click();
  // The question must be gone before the rollback is clicked again.
  await expect.element(page.getByTestId('btn-keep-editing')).not.toBeInTheDocument();
  await expect.element(content).toHaveValue('未保存');
  await page.getByTestId('knowledge-rollback-v1').click();
  await page.getByTestId('btn-discard-changes').click();
  // Going back appends: v1 is written again as v3, and v2 stays.
  await expect.element(notice).toHaveTextContent('已回滚至 v1（生成新版本 v3）');
  await expect.element(content).toHaveValue('测试\n发布');
  await expect.element(page.getByTestId('knowledge-version-row-v3')).toHaveTextContent(/当前.*回滚自 v1/);

  // Someone else saves while the user types: nothing typed is lost, and nothing of theirs is overwritten.
  await content.fill('我的改动');
  // Leaves two drafts side by side, one for doc_1 and one for the new document, to show that each
  // is kept under its own document.
  await page.getByTestId('knowledge-create-btn').click();
  await content.fill('新的');
  await page.getByTestId('knowledge-doc-item-doc_1').click();
  await expect.element(content).toHaveValue('我的改动');
  // Changes the service behind the page's back; the page learns of it only through the event
  // pushed next.
  service.put({ ...service.requireDoc('doc_1').doc, contentMd: '别人的改动' });
  bridge.push('onProjectEventChanged', {
    event: 'project_changed',
    action: 'team.knowledge.updated',
    teamId: 't1',
  });
  // Waiting for v4 first proves that the other version has arrived; before that, the check of the
  // typed text would pass without meaning anything.
  await expect.element(page.getByTestId('knowledge-editor-version')).toHaveTextContent('v4');
  await expect.element(content).toHaveValue('我的改动');
  await page.getByTestId('knowledge-reload-latest').click();
  await page.getByTestId('btn-discard-changes').click();
  await expect.element(content).toHaveValue('别人的改动');
  // Discarding the draft of doc_1 has not touched the one for the new document.
  await page.getByTestId('knowledge-create-btn').click();
  await expect.element(content).toHaveValue('新的');
});

it('opens the comparison of a long document at its first change', async () => {
  await page.viewport(1400, 900);
  // 4000 lines exceed the 2000 rows that are drawn singly, so the joined form is tested. The
  // varying length makes lines wrap differently, so that a row's place can't be told from its
  // number.
  const lines = Array.from(
    { length: 4000 },
    (_, number) => `Line ${number} ${'and more '.repeat(number % 9)}`,
  );
  const text = { docId: 'd', title: 'Handbook', kind: 'reference', loadMode: 'on_demand' } as const;
  const service = createKnowledgeService([{ ...text, contentMd: lines.join('\n') }]);
  // One line differs: 3000 equal rows, one removed, one added and 999 equal, which are drawn as
  // four blocks.
  service.put({ ...service.requireDoc('d').doc, contentMd: lines.with(3000, 'Changed').join('\n') });
  scriptBridge(service.members);
  openKnowledge('t3');
  await page.getByTestId('knowledge-history-toggle').click();
  // 30 pixels in lies past the sign, so the hit is the text itself; the whole row would read
  // "+Changed".
  const isSeen = () => {
    const box = document.querySelector('[data-diff-kind="add"]')?.getBoundingClientRect();
    return !!box && document.elementFromPoint(box.x + 30, box.y + 5)?.textContent === 'Changed';
  };
  await expect.poll(isSeen).toBe(true);
});
