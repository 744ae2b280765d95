import { expect, it } from 'vitest';
import { readHubEvent } from './hub_event';
import { RunningTurns } from './running_turns';

it('knows where agents are at work until the turn or the daemon says otherwise', async () => {
  const turns = new RunningTurns();
  const notice = (sessionId: string, fields: object) =>
    turns.notice(readHubEvent('ProjectEventChanged', { sessionId, turnId: 't', ...fields }));
  const asked: string[] = [];
  const isAny = (running?: boolean) =>
    turns.isAny(async (sessionId) => {
      asked.push(sessionId);
      return { running };
    });

  notice('lead', { eventType: 'turn_started' });
  notice('lead', { eventType: 'turn_completed', memberId: 'm' });
  notice('done', { type: 'RUN_STARTED' });
  notice('done', { type: 'RUN_FINISHED' });
  expect([await isAny(), asked]).toEqual([true, ['lead']]);
  expect([await isAny(false), await isAny(true)]).toEqual([false, false]);
});
