import { atom } from 'nanostores';
import { expect, it, vi } from 'vitest';
import { type AgUiStreamEvent, RELAYED_REQUEST_PREFIX } from '../../../shared/api/sessions/types';
import type { Team, TeamAgentSession } from '../../../shared/api/team_records';
import { createSessionLists } from '../../team_store/session_lists';
import { createLiveActions } from './live_actions';

const teams: readonly Team[] = [
  {
    id: 'press',
    busyMemberCount: 1,
    members: [
      { id: 'lea', title: 'Lea', isLead: true },
      { id: 'moe', title: 'Moe' },
    ],
  },
  { id: 'idle', members: [] },
];

function open(waitingSessionIds: readonly string[] = []) {
  const listedTeams = atom<readonly Team[]>(teams);
  listedTeams.listen(() => {});
  let failures = 0;
  const sessions: TeamAgentSession[] = [{ sessionId: 'job', memberId: 'moe', role: 'topic' }];
  let waiting = {};
  const worked: (string | undefined)[] = [];
  const actions = createLiveActions({
    catalogue: {
      teams: listedTeams,
      experts: atom({}),
      error: atom(''),
      read: async () => {},
      findTeam: (id) => teams.find((team) => team.id === id),
    },
    getProfiles: () => [],
    lists: createSessionLists(async (teamId) => {
      failures -= 1;
      if (failures >= 0) throw new Error('away');
      return teamId === 'press' ? sessions : [];
    }),
    getPendingApprovals: async () => waitingSessionIds.map((sessionId) => ({ sessionId })),
    onWork: (teamId) => void worked.push(teamId),
    onWaiting(sessionIds) {
      waiting = sessionIds;
    },
  });
  return {
    actions,
    worked,
    setBusy(busyMemberCount: number): void {
      listedTeams.set(teams.map((team) => ({ ...team, busyMemberCount })));
    },
    fail(times: number): void {
      failures = times;
    },
    hear: (sessionId: string, eventType: string, fields: Partial<AgUiStreamEvent> = {}) =>
      actions.follow({
        requestId: RELAYED_REQUEST_PREFIX + sessionId,
        sessionId,
        type: 'event',
        event: { eventType, sessionId, turnId: 't', timestampUnixMs: 0, ...fields },
      }),
    shown: () => [actions.liveActionsByTeamId.get().press, Object.entries(waiting)],
  };
}

const MOE_WAITS = { memberName: 'Moe', verbPhrase: '等待你的审批' };

it('names whoever waits for the user in a session that no screen shows, until the user has decided', async () => {
  const { actions, hear, shown } = open();
  await actions.readWaiting();
  hear('job', 'turn_started');
  hear('job', 'turn_suspended_for_approval');
  await vi.waitFor(() => expect(shown()).toEqual([MOE_WAITS, [['job', 'press']]]));
  hear('elsewhere', 'turn_started');
  hear('job', 'tool_result');
  expect(shown()).toEqual([{ memberName: 'Moe', verbPhrase: '思考与生成回复' }, []]);
  hear('job', 'turn_completed');
  expect(shown()).toEqual([undefined, []]);
});

it('names whoever waits in a session whose first turn was over before anybody could see whose it was', async () => {
  const { actions, hear, shown, setBusy } = open();
  await actions.readWaiting();
  setBusy(0);
  hear('job', 'turn_started');
  await new Promise((resolve) => setTimeout(resolve));
  hear('job', 'turn_failed');
  setBusy(1);
  hear('job', 'turn_started');
  hear('job', 'turn_suspended_for_approval');
  await vi.waitFor(() => expect(shown()).toEqual([MOE_WAITS, [['job', 'press']]]));
});

it('has a group read after a turn, all of them only where nobody could see whose it was', async () => {
  const { actions, hear, worked } = open();
  await actions.readWaiting();
  const ends: unknown[] = [];
  for (const [sessionId, isShort] of [
    ['brief', true],
    ['job', false],
    ['of-the-assistant', false],
  ] as const) {
    hear(sessionId, 'turn_started');
    if (!isShort) await new Promise((resolve) => setTimeout(resolve));
    worked.splice(0);
    hear(sessionId, 'turn_completed');
    ends.push([...worked]);
    await new Promise((resolve) => setTimeout(resolve));
  }
  expect(ends).toEqual([[undefined], ['press'], []]);
});

it('names whoever has asked with a card, after the end of the turn until the user has answered', async () => {
  const { actions, hear, shown } = open();
  await actions.readWaiting();
  hear('job', 'tool_executing', { toolName: '@tessarin.core:ask' });
  hear('job', 'tool_result');
  hear('job', 'turn_completed');
  await vi.waitFor(() =>
    expect(shown()).toEqual([{ memberName: 'Moe', verbPhrase: '等待你的回答' }, [['job', 'press']]]),
  );
  hear('job', 'turn_started');
  hear('job', 'turn_completed');
  expect(shown()).toEqual([undefined, []]);
});

it('knows of what has waited since before the window was there', async () => {
  const { actions, shown } = open(['job', 'of-the-assistant']);
  await actions.readWaiting();
  await vi.waitFor(() => expect(shown()).toEqual([MOE_WAITS, [['job', 'press']]]));
});

it('names whoever waits in the end, however often the sessions could not be read', async () => {
  vi.useFakeTimers();
  const { actions, fail, shown } = open(['job']);
  fail(2);
  await actions.readWaiting();
  await vi.advanceTimersByTimeAsync(2000);
  // Nobody knows yet whether somebody does something.
  expect(shown()).toEqual([null, []]);
  await vi.advanceTimersByTimeAsync(4000);
  expect(shown()).toEqual([MOE_WAITS, [['job', 'press']]]);
  vi.useRealTimers();
});
