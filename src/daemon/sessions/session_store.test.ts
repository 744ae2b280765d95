/*
 * Checks what SessionStore leaves on disk when things go wrong around it: a lost index, a failing
 * write, a backup copied over an older one. Each test works in a temporary folder of its own, and
 * opens a second store on the files where it must see what was really written rather than what the
 * first holds in memory.
 */
import fs, { cpSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tidyGrowingFiles } from '../state/growing_file';
import { SessionStore } from './session_store';

test('a conversation keeps its latest part while its index is away, and nothing stays of a deleted one', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sessions-'));
  const store = new SessionStore(folder);
  const [kept, deleted] = [store.create('ada', 'Kept'), store.create('ada', 'Deleted')];
  const message = { turnId: 't', role: 'user', status: 'completed', createdAtUnixMs: 1 } as const;
  for (const session of [kept, deleted]) {
    store.append(session, { ...message, id: 'long', content: 'x'.repeat(20_000) });
    store.append(session, { ...message, id: 'latest', content: 'Latest' });
  }
  // An earlier version has deleted it, and knows its document alone.
  rmSync(join(folder, 'histories', `${deleted.sessionId}.json`));
  // Without the index the new store knows neither session, so the kept one's changes survive only
  // because its document lies beside them.
  rmSync(join(folder, 'sessions.json'));
  await new SessionStore(folder).removeForgottenChanges();
  expect(readdirSync(join(folder, 'histories')).sort()).toEqual([
    `${kept.sessionId}.changes.jsonl`,
    `${kept.sessionId}.json`,
  ]);
  rmSync(folder, { recursive: true });
});

test('a conversation that can’t be cleared is kept once', () => {
  const folder = mkdtempSync(join(tmpdir(), 'sessions-'));
  const store = new SessionStore(folder);
  const session = store.create('ada', 'Hall');
  const message = { id: 'm', turnId: 't', role: 'user', status: 'completed', createdAtUnixMs: 1 } as const;
  store.append(session, { ...message, content: 'Secret' });
  const rename = fs.renameSync;
  const renameSync = vi.spyOn(fs, 'renameSync').mockImplementation((from, to) => {
    // Only the index fails. By then clear has already written the archived copy's history, and has
    // to take it away again.
    if (String(to).endsWith('sessions.json')) throw new Error('ENOSPC');
    rename(from, to);
  });
  // Named imports from node:fs see the replaced function only after this call; it is repeated
  // after the restore, or the failing rename would stay in place.
  syncBuiltinESMExports();
  expect(() => store.clear(session)).toThrow('ENOSPC');
  renameSync.mockRestore();
  syncBuiltinESMExports();
  expect(readdirSync(join(folder, 'histories'))).toEqual([`${session.sessionId}.json`]);
  expect(new SessionStore(folder).history(session).messages.map(({ content }) => content)).toEqual([
    'Secret',
  ]);
  rmSync(folder, { recursive: true });
});

test('a backup that was laid over an earlier one has each message and summary once, in their order', () => {
  const folder = mkdtempSync(join(tmpdir(), 'sessions-'));
  const backup = mkdtempSync(join(tmpdir(), 'backup-'));
  const backUp = () => cpSync(folder, backup, { recursive: true });
  const store = new SessionStore(folder);
  const session = store.create('ada', 'Hall');
  const say = (id: string, content = id) =>
    store.append(session, {
      id,
      content,
      turnId: 't',
      role: 'user',
      status: 'completed',
      createdAtUnixMs: 1,
    });
  say('long', 'x'.repeat(20_000));
  say('book');
  const compaction = { createdAtUnixMs: 1, strategy: 's', focus: null, tokensBefore: 2, tokensAfter: 1 };
  // The messages get seq 0 and 1, so fromSeq 1 lets the summary stand for the long one alone.
  store.addCompaction(session, { ...compaction, id: 'summary', fromSeq: 1, summaryTokens: 1 });
  backUp();
  say('cancel');
  tidyGrowingFiles(1000);
  // Copying overwrites files but deletes none, so changes from the first backup can remain beside
  // a document that already includes them.
  backUp();
  // Numbering is compared too: three messages and one summary give nextSeq 3 and revision 4, and a
  // change applied twice would raise the revision.
  expect(new SessionStore(backup).history(session)).toEqual(store.history(session));
  for (const path of [folder, backup]) rmSync(path, { recursive: true });
});
