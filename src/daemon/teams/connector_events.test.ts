/*
 * Runs the event log on real temporary folders, so that numbering, pruning and takeover show in
 * the files themselves. Each test makes its own folder and leaves it behind.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ConnectorEvents } from './connector_events';

test('takes over once what an earlier version has noted, and leaves it there but for what is deleted', () => {
  const folder = mkdtempSync(join(tmpdir(), 'events-'));
  const earlier = join(folder, 'earlier.json');
  const note = (...times: number[]) =>
    times.flatMap((createdAtMs) =>
      ['kept', 'deleted'].map((connectorId) => ({
        connectorId,
        id: `${connectorId}${createdAtMs}`,
        createdAtMs,
      })),
    );
  // Builds a new instance on the same folder, as a restart would; what it lists can only come from
  // disk.
  const open = () => {
    const events = new ConnectorEvents(join(folder, 'events'), earlier);
    events.takeOver();
    return events;
  };
  const timesIn = (events: ConnectorEvents) => events.list('kept').map(({ createdAtMs }) => createdAtMs);

  writeFileSync(earlier, JSON.stringify(note(1, 2)));
  open().add('kept', { id: 'own', createdAtMs: 3 });
  expect(timesIn(open())).toEqual([3, 2, 1]);
  // The earlier version was started again.
  writeFileSync(earlier, JSON.stringify(note(1, 2, 4)));
  // Writing the document renewed its time, which `takeOver` had set to 0, so it is read again. Of
  // 1, 2 and 4 only 4 is later than the newest known, 3.
  const events = open();
  expect(timesIn(events)).toEqual([4, 3, 2, 1]);
  events.remove('deleted');
  expect(readFileSync(earlier, 'utf8')).not.toContain('deleted');
  expect(timesIn(open())).toEqual([4, 3, 2, 1]);
});

test('counts all that has come, of which the latest are kept', () => {
  const events = new ConnectorEvents(mkdtempSync(join(tmpdir(), 'events-')), '');
  // Entries 1 to 3 are pruned; the count comes from the last file's number, 103.
  for (let count = 1; count <= 103; count += 1) events.add('busy', { id: String(count), createdAtMs: count });
  expect([events.list('busy').length, events.count('busy'), events.count('quiet')]).toEqual([100, 103, 0]);
});
