/*
 * Checks RunningTurns against a recorded daemon that gives whatever answer the test sets. The
 * isAny calls depend on their order, since each may drop sessions that the notices before it have
 * added.
 */
import { expect, it } from 'vitest';
import { RecordedDaemon } from '../../openservice/testing/recorded_daemon';
import { readHubEvent } from './hub_event';
import { RunningTurns } from './running_turns';

it('knows where agents are at work until the turn or the daemon says otherwise', async () => {
  const daemon = new RecordedDaemon();
  await daemon.start();
  const turns = new RunningTurns();
  const notice = (sessionId: string, fields: object) =>
    turns.notice(readHubEvent('ProjectEventChanged', { sessionId, turnId: 't', ...fields }));
  const isAny = (body: object, status?: number) => {
    daemon.answer = { status, body };
    const { daemonUrl = '' } = daemon.binding.connection;
    return turns.isAny({ daemonUrl, token: '' });
  };

  notice('lead', { eventType: 'turn_started' });
  // A member's completed turn doesn't end the session's own, so 'lead' is the one session asked
  // about below.
  notice('lead', { eventType: 'turn_completed', memberId: 'm' });
  notice('done', { type: 'RUN_STARTED' });
  notice('done', { type: 'RUN_FINISHED' });
  expect(await isAny({ running: true })).toBe(true);
  expect(daemon.requests.map(([, body]) => body)).toEqual([{ sessionId: 'lead' }]);
  // These run in order: a 500 that doesn't deny work counts as work, the false drops 'lead', and
  // then no session is left to ask about.
  expect([await isAny({}, 500), await isAny({ running: false }), await isAny({ running: true })]).toEqual([
    true,
    false,
    false,
  ]);
  // The last word of this one got lost, and it was deleted.
  notice('deleted', { eventType: 'turn_started' });
  expect(await isAny({ code: 'not_found' }, 404)).toBe(false);
  daemon.stop();
});
