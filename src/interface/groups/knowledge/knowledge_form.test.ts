/*
 * Checks the pure functions between a stored document and its form: reading fields, noticing
 * changes, naming a missing field and building the save input. The cases start from one shared
 * document, spread their changes over its fields, and follow a renamed post through to the input
 * that is saved.
 */
import { expect, it } from 'vitest';
import {
  buildSaveInput,
  findMissingField,
  followRenamedPost,
  hasChanges,
  type KnowledgeFields,
  parseTags,
  readKnowledgeFields,
} from './knowledge_form';

/**
 * Has no load mode, trigger or role, so the defaults of `readKnowledgeFields` are exercised too.
 * The line break that ends the text matters: a comparison keeps it, saving trims it.
 */
const doc = {
  docId: 'd',
  currentVersion: 3,
  title: '发布',
  kind: 'reference',
  tags: ['a', 'b'],
  contentMd: '一\n',
};

it.each<[string, Partial<KnowledgeFields>, boolean]>([
  ['nothing', {}, false],
  ['other blanks between the tags', { tags: ' a ,b，' }, false],
  ['a role of blanks', { role: '  ' }, false],
  ['a changed order of tags', { tags: 'b, a' }, true],
  ['a blank in the text', { content: '一' }, true],
  ['only what has changed', { changeSummary: '校对' }, true],
])('can save %s: %o', (_case, changes, isChanged) => {
  expect(hasChanges({ ...readKnowledgeFields(doc), ...changes }, doc)).toBe(isChanged);
});

it.each<[Partial<KnowledgeFields>, string | null]>([
  [{ title: ' ', content: '' }, 'title'],
  [{ kind: 'sop', trigger: ' ' }, 'trigger'],
  [{ kind: 'sop', loadMode: 'always' }, null],
  [{ content: '\n' }, 'content'],
])('finds what is missing in %o', (changes, field) => {
  expect(findMissingField({ ...readKnowledgeFields(doc), ...changes })).toBe(field);
});

it.each([
  ['Editor', 'Author'],
  ['Everybody', 'Everybody'],
])(
  'a post that was “%s” when the document was opened is saved as “%s” after it became the author',
  (role, saved) => {
    // The version stays 3 on both sides, as only then does the draft follow the rename. "Editor"
    // equals the old role and becomes "Author"; "Everybody" was typed by the user and stays.
    const base = { ...doc, roleScope: 'Editor' };
    const draft = { base, fields: { ...readKnowledgeFields(base), content: '二', role } };
    const followed = followRenamedPost(draft, { ...base, roleScope: 'Author' });
    expect(buildSaveInput(followed.fields, followed.base)).toMatchObject({
      roleScope: saved,
      contentMd: '二',
    });
  },
);

it('hands over what is meant, not how it was typed', () => {
  expect(buildSaveInput({ ...readKnowledgeFields(doc), title: ' 发布 ', role: ' ' }, doc)).toEqual({
    docId: 'd',
    expectedVersion: 3,
    kind: 'reference',
    loadMode: 'on_demand',
    title: '发布',
    triggerSummary: '',
    roleScope: null,
    tags: ['a', 'b'],
    contentMd: '一',
    changeSummary: '',
  });
  expect(parseTags('发布，联调, 发布, ,门禁')).toEqual(['发布', '联调', '门禁']);
  // Twenty distinct numbers go in and the limit of 16 cuts the rest.
  expect(parseTags(Array.from({ length: 20 }, (_, index) => index).join(','))).toHaveLength(16);
});
