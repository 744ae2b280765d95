/*
 * Runs the knowledge store against a service and page storage made for tests, to prove that typed
 * text outlives a save in progress, a page load and a deletion elsewhere. Project events are
 * stubbed with a function that never reports anything, so the store learns of changes only through
 * its own calls. A page load is played by building new objects over the same storage.
 */
import { expect, it, vi } from 'vitest';
import { createMemoryPageStorage } from '../../stores/testing/memory_storage';
import { createUnsavedTexts } from '../../stores/unsaved_texts';
import { createKnowledgeService } from '../testing/knowledge_service';
import { buildSaveInput, readKnowledgeFields } from './knowledge_form';
import { createKnowledgeStore } from './knowledge_store';
import { UnsavedKnowledge } from './unsaved_knowledge';

it('keeps what is typed while the text before it is being saved', async () => {
  const { members } = createKnowledgeService();
  const client = { ...members, onProjectEventChanged: () => () => {} };
  const texts = createUnsavedTexts(createMemoryPageStorage());
  const store = createKnowledgeStore('t1', client, () => {}, new UnsavedKnowledge(texts));
  const type = (docId: string | undefined, content: string) => {
    const fields = { ...readKnowledgeFields(null), title: 'Release', content };
    store.keepDraft(docId, { base: null, fields });
    return fields;
  };
  store.startCreating();
  // The arguments are evaluated first, so the draft "Test" is kept before `save` notes which draft
  // it sends. The next line then replaces that draft while the request is still under way.
  const saved = store.save(buildSaveInput(type(undefined, 'Test'), null));
  type(undefined, 'Test, then tell');
  await saved;
  const { doc } = store.state.get();
  expect(doc?.contentMd).toBe('Test');
  expect(store.findDraft(undefined)).toBeUndefined();
  // The later text has moved from the key of the new document to the one of the created document,
  // and is now based on the version just saved.
  expect(store.findDraft(doc?.docId)).toMatchObject({ base: doc, fields: { content: 'Test, then tell' } });
});

it('keeps what is typed when the page is loaded anew, also of a new document', () => {
  const storage = createMemoryPageStorage();
  const page = new EventTarget();
  const openPage = () => {
    // The page is left before the next store is built, which then has only the shared storage to
    // start from.
    page.dispatchEvent(new Event('pagehide'));
    const texts = createUnsavedTexts(storage, undefined, page);
    const { members } = createKnowledgeService();
    const client = { ...members, onProjectEventChanged: () => () => {} };
    return createKnowledgeStore('t1', client, () => {}, new UnsavedKnowledge(texts));
  };
  const base = { docId: 'd1', currentVersion: 3, contentMd: 'Test' };
  const draft = { base, fields: { ...readKnowledgeFields(base), content: 'Test, then tell' } };
  const store = openPage();
  store.startCreating();
  store.keepDraft('d1', draft);
  store.keepDraft(undefined, { ...draft, base: null });
  const reloaded = openPage();
  // The draft kept without an id is what makes the reloaded store start in creating mode;
  // cancelling has to remove it from the storage as well.
  expect([reloaded.findDraft('d1'), reloaded.state.get().isCreating]).toEqual([draft, true]);
  reloaded.cancelCreating();
  expect(openPage().findDraft(undefined)).toBeUndefined();
});

it('writes down once what a document is based on, and again after all drafts were deleted', () => {
  const storage = createMemoryPageStorage();
  const write = vi.spyOn(storage, 'write');
  const page = new EventTarget();
  const openPage = () => new UnsavedKnowledge(createUnsavedTexts(storage, undefined, page));
  const drafts = openPage();
  const base = { docId: 'd1', contentMd: 'Test' };
  const type = (content: string) => {
    const draft = { base, fields: { ...readKnowledgeFields(base), content } };
    drafts.set('t1:d1', draft);
    page.dispatchEvent(new Event('pagehide'));
    return draft;
  };
  type('T');
  type('Te');
  // Two writes are for the fields typed, "T" and "Te", and one is for the base, which did not
  // change between them.
  expect(write).toHaveBeenCalledTimes(3);
  // `list` gives the keys without their prefix, so it is put back for `remove`. The base is now
  // gone too, and the last check holds only if it is written again.
  for (const key of storage.list('tessarin.unsaved.')) storage.remove(`tessarin.unsaved.${key}`);
  const draft = type('Tes');
  expect(openPage().get('t1:d1')).toEqual(draft);
});

it('offers to create a document anew that was deleted elsewhere while it was edited', async () => {
  const { members, put } = createKnowledgeService();
  const doc = put({ docId: 'd1', title: 'Release', contentMd: 'Test', status: 'active' });
  const client = { ...members, onProjectEventChanged: () => () => {} };
  const drafts = new UnsavedKnowledge(createUnsavedTexts(createMemoryPageStorage()));
  const store = createKnowledgeStore('t1', client, () => {}, drafts);
  store.open();
  // The draft needs the loaded document as its base, so wait until opening has selected and read
  // it.
  await expect.poll(() => store.state.get().doc).toEqual(doc);
  const fields = { ...readKnowledgeFields(doc), content: 'Test, then tell' };
  store.keepDraft('d1', { base: doc, fields });
  // Goes past the store, which still shows the document and meets the deletion only when it saves.
  await members.deleteTeamKnowledgeDoc({ teamId: 't1', docId: 'd1' });
  await store.save(buildSaveInput(fields, doc));
  expect([store.state.get().isCreating, store.findDraft(undefined)]).toEqual([true, { base: null, fields }]);
  await store.save(buildSaveInput(fields, null));
  expect(store.state.get().doc).toMatchObject({ title: 'Release', contentMd: 'Test, then tell' });
});
