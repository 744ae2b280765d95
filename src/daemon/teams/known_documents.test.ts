import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { KnowledgeStore } from './knowledge_store';
import { documentsFor } from './known_documents';

test.each([
  [null, ['Ben', 'Eva', 'Ida']],
  ['treasurer', ['Ben']],
  ['Ben', ['Ben']],
  ['Treasurer, eva', ['Ben', 'Eva']],
  ['Treasurer、Eva；', ['Ben', 'Eva']],
  // The name of a post, which is no list.
  ['Editor, Sports', ['Ida']],
  ['Treas', []],
])('a document for %s reaches %j', (roleScope, readers) => {
  const knowledge = new KnowledgeStore(mkdtempSync(join(tmpdir(), 'known-')));
  const text = {
    kind: 'sop',
    loadMode: 'always',
    title: 'Style',
    triggerSummary: '',
    contentMd: '',
    tags: [],
  };
  knowledge.create('press', { ...text, roleScope }, '');
  const members = Object.entries({ Ben: 'Treasurer', Eva: 'Editor', Ida: 'Editor, Sports' }).map(
    ([agentId, title]) => ({ id: agentId, agentId, title, description: '', isLead: false }),
  );
  const common = { spaceId: '', title: '', description: '', assetFolder: '', enabled: true };
  const team = { ...common, id: 'press', members };
  const teamWork = { namesOf: ({ agentId, title }: (typeof members)[number]) => [title, agentId] };
  const isReader = (member: (typeof members)[number]) =>
    documentsFor({ knowledge, teamWork }, { team, member, isAtWork: true }).loaded.length > 0;
  expect(members.filter(isReader).map(({ agentId }) => agentId)).toEqual(readers);
});
