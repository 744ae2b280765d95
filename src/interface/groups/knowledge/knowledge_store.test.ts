import { expect, it } from 'vitest';
import { createKnowledgeService } from '../testing/knowledge_service';
import { buildSaveInput, readKnowledgeFields } from './knowledge_form';
import { createKnowledgeStore } from './knowledge_store';

it('keeps what is typed while the text before it is being saved', async () => {
  const { members } = createKnowledgeService();
  const store = createKnowledgeStore('t1', { ...members, onProjectEventChanged: () => () => {} }, () => {});
  const type = (docId: string | undefined, content: string) => {
    const fields = { ...readKnowledgeFields(null), title: 'Release', content };
    store.keepDraft(docId, { base: null, fields });
    return fields;
  };
  store.startCreating();
  const saved = store.save(buildSaveInput(type(undefined, 'Test'), null));
  type(undefined, 'Test, then tell');
  await saved;
  const { doc } = store.state.get();
  expect(doc?.contentMd).toBe('Test');
  expect(store.findDraft(undefined)).toBeUndefined();
  expect(store.findDraft(doc?.docId)).toMatchObject({ base: doc, fields: { content: 'Test, then tell' } });
});
