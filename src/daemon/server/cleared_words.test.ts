/*
 * Runs `removeClearedWords` on real session and attachment stores in a temporary folder. The
 * assistant and an agent are told something and both are cleared, then the test compares which
 * words and files remain.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { AttachmentStore } from '../attachments/attachment_store';
import { SessionStore } from '../sessions/session_store';
import { removeClearedWords } from './cleared_words';

test('nothing stays of what the assistant was told before it was cleared, and all of everything else', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'cleared-'));
  const [sessions, attachments] = [new SessionStore(folder), new AttachmentStore(join(folder, 'files'))];
  const [ofAssistant, ofAgent] = ['__assistant__', 'ada'].map((id) => sessions.create(id, 'Talk'));
  if (!ofAssistant || !ofAgent) throw new Error('No sessions');
  const attach = (name: string) =>
    attachments.add(ofAssistant.sessionId, { name, mimeType: 'text/plain', bytes: Buffer.from(name) }).id;
  const [sent, sentAgain, waiting] = ['sent', 'sent again', 'waiting'].map(attach);
  // Attached but named in no message. Only files named in cleared words may go, so this one has to
  // stay.
  attach('unsent');
  const say = (session: typeof ofAgent, content: string) =>
    sessions.append(session, {
      ...{ id: content, turnId: 't', role: 'user', status: 'completed', createdAtUnixMs: 1 },
      content,
    });
  say(ofAssistant, `Read ${sent}, ${sentAgain} and ${waiting}`);
  say(ofAgent, 'Remember');
  // The agent's session is cleared as well, to show that its old words survive where the
  // assistant's do not.
  for (const session of [ofAssistant, ofAgent]) sessions.clear(session);
  say(ofAssistant, `Read ${sentAgain}`);

  // Every session is said to have a queued item with the `waiting` file, which therefore stays
  // although only cleared words name it.
  const queues = { state: () => ({ items: [{ attachmentIds: [waiting] }] }) };
  await removeClearedWords({ attachments, queues, sessions });
  // Two sessions were created but four histories are listed, as clearing leaves the earlier words
  // in a record of their own. Of the files, just `sent` is gone.
  expect([
    sessions.all().map((session) => sessions.history(session).messages.map(({ content }) => content)),
    attachments
      .list(ofAssistant.sessionId)
      .map(({ name }) => name)
      .sort(),
  ]).toEqual([
    [[`Read ${sentAgain}`], [], [], ['Remember']],
    ['sent again', 'unsent', 'waiting'],
  ]);
  rmSync(folder, { recursive: true });
});
