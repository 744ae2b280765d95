import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { scriptBridge } from '../../data/testing/scripted_bridge';
import '../../design/design.css';
import { setAppLocale } from '../../stores/locale_store';
import { findAccessProblems } from '../testing/access_problems';
import { createKnowledgeService } from '../testing/knowledge_service';
import { TeamKnowledgeWorkspace } from './team_knowledge_workspace';

function Knowledge() {
  const [docId, setDocId] = useState<string | null>(null);
  return (
    <div style={{ height: '100vh' }}>
      <TeamKnowledgeWorkspace
        team={{ id: 't1' }}
        spaceId="s1"
        selectedDocId={docId}
        onSelectedDocIdChange={setDocId}
        onOpenGoal={() => {}}
      />
    </div>
  );
}

const save = page.getByTestId('knowledge-save-btn');
const content = page.getByTestId('knowledge-content-textarea');
const notice = page.getByTestId('knowledge-editor-notice');
const diffRows = (kind: string) =>
  [...document.querySelectorAll(`[data-diff-kind="${kind}"]`)].map(
    (row) => row.lastElementChild?.textContent,
  );

it('keeps every version of a document, compares them and brings one back', async () => {
  await page.viewport(1400, 900);
  setAppLocale('zh-CN');
  const service = createKnowledgeService();
  const bridge = scriptBridge(service.members);
  const place = document.body.appendChild(document.createElement('main'));
  createRoot(place).render(<Knowledge />);

  await page.getByTestId('knowledge-empty-create-btn').click();
  await page.getByTestId('knowledge-title-input').fill('发布');
  await content.fill('测试\n发布\n');
  await save.click();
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
  await expect.poll(() => [diffRows('equal'), diffRows('add')]).toEqual([['测试', '发布'], ['通知']]);
  expect(await findAccessProblems(place)).toEqual([]);
  await content.fill('未保存');
  await page.getByTestId('knowledge-rollback-v1').click();
  await page.getByTestId('btn-keep-editing').click();
  await expect.element(page.getByTestId('btn-keep-editing')).not.toBeInTheDocument();
  await expect.element(content).toHaveValue('未保存');
  await page.getByTestId('knowledge-rollback-v1').click();
  await page.getByTestId('btn-discard-changes').click();
  await expect.element(notice).toHaveTextContent('已回滚至 v1（生成新版本 v3）');
  await expect.element(content).toHaveValue('测试\n发布');
  await expect.element(page.getByTestId('knowledge-version-row-v3')).toHaveTextContent(/当前.*回滚自 v1/);

  // Someone else saves while the user types: nothing typed is lost, and nothing of theirs is overwritten.
  await content.fill('我的改动');
  await page.getByTestId('knowledge-create-btn').click();
  await content.fill('新的');
  await page.getByTestId('knowledge-doc-item-doc_1').click();
  await expect.element(content).toHaveValue('我的改动');
  service.put({ ...service.requireDoc('doc_1').doc, contentMd: '别人的改动' });
  bridge.push('onProjectEventChanged', {
    event: 'project_changed',
    action: 'team.knowledge.updated',
    teamId: 't1',
  });
  await expect.element(page.getByTestId('knowledge-editor-version')).toHaveTextContent('v4');
  await expect.element(content).toHaveValue('我的改动');
  await page.getByTestId('knowledge-reload-latest').click();
  await page.getByTestId('btn-discard-changes').click();
  await expect.element(content).toHaveValue('别人的改动');
  await page.getByTestId('knowledge-create-btn').click();
  await expect.element(content).toHaveValue('新的');
});
