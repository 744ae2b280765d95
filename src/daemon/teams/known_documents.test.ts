import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { KnowledgeStore } from './knowledge_store';
import { documentsFor } from './known_documents';

/** A group with a document for somebody; its members have other names in the course of a test. */
function startGroup(roleScope: string | null) {
  // The id stays as it is, while `title` and `name` may be changed later; `readers` therefore
  // answers with ids.
  const members = Object.entries({
    Ben: 'Treasurer',
    Eva: 'Editor',
    Ida: 'Editor, Sports',
    Max: 'Sports',
  }).map(([name, title]) => ({ id: name, agentId: name, title, name, description: '', isLead: false }));
  const knowledge = new KnowledgeStore(mkdtempSync(join(tmpdir(), 'known-')), () => members);
  const text = {
    kind: 'sop',
    loadMode: 'always',
    title: 'Style',
    triggerSummary: '',
    contentMd: '',
    tags: [],
  };
  knowledge.create('press', { ...text, roleScope }, '');
  const common = { spaceId: '', title: '', description: '', assetFolder: '', enabled: true };
  const team = { ...common, id: 'press', members };
  const teamWork = {
    namesOf: ({ id }: { id: string }) => ({
      title: '',
      name: '',
      ...members.find((member) => member.id === id),
    }),
  };
  const readers = () =>
    members
      .filter(
        (member) => documentsFor({ knowledge, teamWork }, { team, member, isAtWork: true }).loaded.length > 0,
      )
      .map(({ id }) => id);
  return { knowledge, members, readers };
}

// Case doesn't matter, but a part must match as a whole. `Treasurer、Eva；` splits into two names,
// two separators and an empty end, and only the names find somebody.
test.each([
  [null, ['Ben', 'Eva', 'Ida', 'Max']],
  ['treasurer', ['Ben']],
  ['Ben', ['Ben']],
  ['Treasurer, eva', ['Ben', 'Eva']],
  ['Treasurer、Eva；', ['Ben', 'Eva']],
  // The name of a post, which is no list.
  ['Editor, Sports', ['Ida']],
  ['Treas', []],
])('a document for %s reaches %j', (roleScope, expected) => {
  expect(startGroup(roleScope).readers()).toEqual(expected);
});

// In the second row Ben already is Treasurer, so two members match and the scope stays. In the
// third, `Cook, Sports` remains one role despite its comma, so Max isn't reached.
test.each([
  ['Editor, Sports', 'Ida', 'title', 'Photo', 'Photo', ['Ida']],
  ['Editor, Sports', 'Ida', 'title', 'Treasurer', 'Editor, Sports', []],
  ['Eva、Treasurer', 'Ben', 'title', 'Cook, Sports', 'Eva、Cook, Sports', ['Ben', 'Eva']],
  ['Ben', 'Ben', 'name', 'Editor', 'Editor', ['Ben']],
  ['Ben', 'Eva', 'title', 'Ben', 'Ben', ['Ben']],
  ['Editor', 'Ben', 'name', 'Editor', 'Editor', ['Eva']],
] as const)(
  'a document for %s, once %s has the %s %s, is for %s: %j',
  (roleScope, id, by, to, field, expected) => {
    const { knowledge, members, readers } = startGroup(roleScope);
    const rename = (from: string, to: string) => {
      // The member changes first, because `renameRole` looks at the current members and goes on
      // only if exactly one has the old or the new name.
      for (const member of members) if (member.id === id) member[by] = to;
      knowledge.renameRole('press', by, from, to);
      return [knowledge.list('press')[0]?.roleScope, readers()];
    };
    const before = readers();
    const from = by === 'name' ? id : (members.find((member) => member.id === id)?.title ?? '');
    expect(rename(from, to)).toEqual([field, expected]);
    expect(rename(to, from)).toEqual([roleScope, before]);
  },
);

test('a document for a post that nobody has any longer reaches no others, whenever it was written', () => {
  const { knowledge, members, readers } = startGroup('Ben');
  const write = (text: { roleScope?: string; contentMd?: string }) => {
    const [{ docId = '' } = {}] = knowledge.list('press');
    const change = { changeSummary: '', expectedVersion: null };
    knowledge.update(knowledge.require('press', docId), text, change);
  };
  // Empties the array itself, which the store reads; the scope is then stored in pieces that mean
  // nobody yet.
  const joining = members.splice(0);
  write({ roleScope: 'Editor, Sports' });
  members.push(...joining);
  knowledge.keepRoles();
  expect(readers()).toEqual(['Ida']);
  // Ida leaves. Her post was kept as one role; split anew, it would reach Eva and Max.
  members.splice(2, 1);
  write({ contentMd: 'New' });
  expect(readers()).toEqual([]);
});
