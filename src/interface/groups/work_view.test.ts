/*
 * Checks how the work page's state turns into an address and back, and how the last place of work
 * is remembered. The cases share one group with a lead and one other member, and derive their
 * views from `board` through `detail`, so each states only what differs.
 */
import { expect, it } from 'vitest';
import type { Team } from '../../shared/api/team_records';
import { createPageStorage } from '../stores/page_storage';
import { createSessionResume } from '../workbench/page/session_resume';
import { describeMainSession } from './main_session';
import { type GroupConversation, paramsOfView, viewOfParams, WITH_LEAD, type WorkView } from './work_view';

const team: Team = {
  id: 't1',
  members: [
    { id: 'm1', agentId: 'a1', isLead: true },
    { id: 'm2', agentId: 'a2' },
  ],
};
const board: WorkView = { isDetail: false, teamId: 't1', tab: 'conversation', conversation: WITH_LEAD };
const withMember: GroupConversation = {
  type: 'session',
  session: describeMainSession('t1', { id: 'm2', agentId: 'a2' }),
};
const detail = (changes: Partial<WorkView> = {}): WorkView => ({ ...board, isDetail: true, ...changes });

// Each row gives the view before, the address and the view after. The lead's row expects plain
// `WITH_LEAD`, since a lead named by its agent is no separate conversation; the row for files
// drops the member because only the conversation tab looks at `agentId`.
it.each([
  ['a group', board, { teamId: 't1' }, detail()],
  ['a tab that is gone', board, { teamId: 't1', tab: 'canvas' }, detail()],
  ['a member by its id', board, { teamId: 't1', agentId: 'm2' }, detail({ conversation: withMember })],
  ['a member by its agent', board, { teamId: 't1', agentId: 'a2' }, detail({ conversation: withMember })],
  ['the lead', board, { teamId: 't1', agentId: 'a1' }, detail()],
  ['a tab without members', board, { teamId: 't1', tab: 'files', agentId: 'm2' }, detail({ tab: 'files' })],
  ['no group', detail({ tab: 'files' }), {}, { ...board, tab: 'files' }],
])('shows what the address names: %s', (_what, view, params, expected) => {
  expect(viewOfParams(view, params, team)).toEqual(expected);
});

it('keeps the session of a member that is open when its own address comes round', () => {
  const session = { sessionId: 's9', role: 'topic', agentId: 'a2', memberId: 'm2' };
  const view = detail({ conversation: { type: 'session', session } });
  const params = paramsOfView(view, team);
  expect(params).toEqual({ teamId: 't1', tab: 'conversation', agentId: 'a2' });
  // `toBe` matters: `isSameView` compares conversations by identity, and a rebuilt one would also
  // lose the session `s9`. It is kept because 'a2' leads to the same member in the address and in
  // the open session.
  expect(viewOfParams(view, params, team).conversation).toBe(view.conversation);
  expect(paramsOfView(board, team)).toEqual({});
});

it('remembers where the user has last worked, until the group is gone', () => {
  const stored = new Map<string, string>();
  // Each call of the factory answers over the same map, so what was written can be read again.
  const storage = createPageStorage(() => ({
    length: 0,
    key: () => null,
    clear: () => stored.clear(),
    getItem: (key) => stored.get(key) ?? null,
    setItem: (key, value) => stored.set(key, value),
    removeItem: (key) => stored.delete(key),
  }));
  const resume = createSessionResume(storage);
  // One round for each form of conversation; what is read back has no `isDetail`.
  for (const conversation of [WITH_LEAD, withMember, { type: 'agent', memberId: 'm2' } as const]) {
    resume.write(detail({ conversation }));
    expect(resume.read()).toEqual({ teamId: 't1', tab: 'conversation', conversation });
  }
  resume.forgetTeam('t1');
  expect(resume.read()).toBeNull();
});
