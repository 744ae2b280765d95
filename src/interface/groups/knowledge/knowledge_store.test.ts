import { expect, it } from 'vitest';
import { createKnowledgeService } from '../testing/knowledge_service';
import { buildSaveInput, readKnowledgeFields } from './knowledge_form';
import { createKnowledgeStore } from './knowledge_store';
import { UnsavedKnowledge } from './unsaved_knowledge';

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

it('keeps what is typed when the page is loaded anew', () => {
  const stored = new Map<string, string>();
  const storage = {
    read: (key: string) => stored.get(key) ?? null,
    write: (key: string, text: string) => void stored.set(key, text),
    remove: (key: string) => void stored.delete(key),
  };
  const unsaved = new UnsavedKnowledge(storage);
  const base = { docId: 'd1', currentVersion: 3, contentMd: 'Test' };
  unsaved.drafts.set('t1:d1', { base, fields: { ...readKnowledgeFields(base), content: 'Test, then tell' } });
  unsaved.creatingTeams.add('t2');
  unsaved.store();
  const { drafts, creatingTeams } = new UnsavedKnowledge(storage);
  expect({ drafts, creatingTeams }).toEqual({
    drafts: unsaved.drafts,
    creatingTeams: unsaved.creatingTeams,
  });
});
