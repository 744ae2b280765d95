/*
 * Drives the rail controller and the session helpers with vitest, against a client that keeps its
 * jobs in memory. The openRail helper plays the page: its closures hold the team and the
 * conversation on show, the controller reads them through getters and changes them through
 * callbacks, and the tests look at the outcome with shown(). A test starts the reads by opening
 * the rail, usually waits with settle(), then acts on the rail and checks the conversation or the
 * rail's state. To imitate a change made elsewhere, tests reassign the variable that a fake reads
 * from.
 */
import { expect, it, vi } from 'vitest';
import type {
  Team,
  TeamAgentSession,
  TeamConnector,
  TeamMember,
  TeamSchedule,
} from '../../../shared/api/team_records';
import { createLiveRead } from '../../stores/live_read';
import type { GroupConversation } from '../work_view';
import { createRailController, type RailClient } from './rail_controller';
import { attributeSessions, stripNameFromTitle } from './rail_sessions';

const lead = { id: 'lead', agentId: 'a1', title: '主编', isLead: true };
const editor = { id: 'editor', agentId: 'a2', title: '校对' };
/**
 * The lead is listed second, so taking simply the first member would give the editor.
 */
const team: Team = { id: 't1', members: [editor, lead] };
/**
 * The fields are spread last, so a test can override the defaults, for example turn the topic into
 * a main session.
 */
const makeSession = (sessionId: string, agentId: string, fields: Partial<TeamAgentSession> = {}) => ({
  sessionId,
  agentId,
  role: 'topic',
  status: 'idle',
  ...fields,
});

it('puts side sessions below the job or connector that began them', () => {
  // The sessions 'empty' and 'shown' differ in nothing but their id. The id passed as the last
  // argument below decides which of them gets a row.
  const sessions = [
    makeSession('main', 'a1', { role: 'main' }),
    makeSession('of-connector', 'a1', { parentSessionId: 'connector:c1', hasMessages: true }),
    makeSession('of-job', 'a1', { originSourceType: 'schedule', originSourceId: 's1' }),
    makeSession('empty', 'a1', { parentSessionId: 'connector:c1', hasMessages: false }),
    makeSession('shown', 'a1', { parentSessionId: 'connector:c1', hasMessages: false }),
    makeSession('unknown', 'a1', { parentSessionId: 'connector:gone' }),
  ];
  const lists = new Map([['a1', sessions]]);
  const { byResource, resourceKeyBySessionId } = attributeSessions(
    [lead],
    lists,
    [{ id: 's1' }],
    [{ id: 'c1' }],
    'shown',
  );
  const ids = [...byResource].map(([key, linked]) => [
    key,
    ...linked.map(({ session }) => session.sessionId),
  ]);
  // The connector's row comes first because its first session precedes the job's in the input. An
  // empty session is left out unless it is on show, and one whose connector isn't listed gets no
  // row.
  expect(ids).toEqual([
    ['connector:c1', 'of-connector', 'shown'],
    ['schedule:s1', 'of-job'],
  ]);
  // The empty session has no row, yet it still counts as the connector's, so it can't pass for a
  // conversation of the member's own.
  expect([...resourceKeyBySessionId.keys()]).toEqual(['of-connector', 'of-job', 'empty', 'shown']);
});

// The name is cut off at either end together with its separator. In the last case the title merely
// begins with the same character, so it stays whole.
it.each([
  ['林 · 测试', '测试'],
  ['测试-林', '测试'],
  ['林', ''],
  ['林业专家', '林业专家'],
])('says of the post %s only %s', (title, post) => {
  expect(stripNameFromTitle(title, '林')).toBe(post);
});

/**
 * The sessions reach the controller through a live read and not through the client, so their fake
 * is named separately.
 */
type RailFakes = Partial<RailClient> & { listSessions?(): Promise<TeamAgentSession[]> };

/**
 * Without arguments the editor has one real main session, 'main2', and the lead has none, so the
 * lead is shown by a placeholder.
 */
function openRail(
  { listSessions = async () => [makeSession('main2', 'a2', { role: 'main' })], ...client }: RailFakes = {},
  unreadSessions: readonly string[] = [],
) {
  let shownTeam = team;
  let conversation: GroupConversation = { type: 'principal' };
  const schedules: TeamSchedule[] = [{ id: 's1', name: '晨会' }];
  const connectors: TeamConnector[] = [];
  // Operations that a test doesn't replace reject, so an unexpected call can't pass for a success.
  const refuse = async () => {
    throw new Error('Not expected here');
  };
  const sessions = createLiveRead({ zh: '会话', en: 'sessions' }, listSessions);
  const rail = createRailController({
    sessions,
    client: {
      // Hands out a copy, because the fakes below change the array in place and would otherwise
      // alter lists already given to the controller.
      listTeamSchedules: async () => [...schedules],
      async upsertTeamSchedule(input) {
        const schedule = { ...input, id: input.id ?? 's2' };
        schedules.push(schedule);
        return schedule;
      },
      async removeTeamSchedule(_teamId, scheduleId) {
        // The array is emptied and refilled in place, since the other fakes close over the same
        // one.
        schedules.splice(0, schedules.length, ...schedules.filter(({ id }) => id !== scheduleId));
        return true;
      },
      triggerTeamSchedule: refuse,
      listTeamConnectors: async () => connectors,
      upsertTeamConnector: refuse,
      removeTeamConnector: refuse,
      ensureTeamConnectorSession: refuse,
      ...client,
    },
    getTeam: () => shownTeam,
    getConversation: () => conversation,
    showConversation(next) {
      conversation = next;
    },
    correctConversation(next) {
      conversation = next;
    },
    activeSessionIdFor: () => undefined,
    isUnread: (sessionId) => unreadSessions.includes(sessionId),
  });
  // The rail subscribes before the first read starts, so the controller sees the step from nothing
  // known to the first list, as its opening logic expects.
  rail.open();
  void sessions.read();
  rail.schedules.listen(() => {});
  return {
    rail,
    readSessions: sessions.read,
    shown: () => conversation,
    setMembers(...members: TeamMember[]) {
      shownTeam = { ...team, members };
    },
    // Retries until both the jobs and the sessions have a value, since null means not read yet.
    settle: () =>
      vi.waitFor(() => expect([rail.schedules.get().value, sessions.known.get().value]).not.toContain(null)),
  };
}

it('opens with the member who has answered, unless the user was faster', async () => {
  const unread = openRail({}, ['main2']);
  await unread.settle();
  expect(unread.shown()).toMatchObject({ type: 'session', session: { sessionId: 'main2' } });

  const busy = openRail({}, ['main2']);
  // Opening a member before the first list arrives counts as a navigation, so the unread 'main2'
  // no longer draws the page to the editor. The lead has no session here, hence the placeholder's
  // id below.
  busy.rail.openMemberMain(lead);
  await busy.settle();
  expect(busy.shown()).toMatchObject({ type: 'session', session: { sessionId: 't1:lead:main' } });
});

it('leads from a member to what is new there, and to a run only from its job', async () => {
  const run = makeSession('run', 'a1', { originSourceType: 'schedule', originSourceId: 's1' });
  const mains = ['earlier', 'main'].map((id) => makeSession(id, 'a1', { role: 'main' }));
  // An unread main session is opened directly. The unread run belongs to job s1 and is passed
  // over, so the member's main session opens instead, which is again 'earlier'.
  for (const [unread, sessionId] of [
    ['earlier', 'earlier'],
    ['run', 'earlier'],
  ] as const) {
    const { rail, shown, settle } = openRail({ listSessions: async () => [run, ...mains] }, [unread]);
    await settle();
    rail.openMemberMain(lead);
    expect(shown()).toMatchObject({ session: { sessionId } });
  }
});

it('leads from the empty conversation of a member who leaves to the lead', async () => {
  const { rail, settle, shown, setMembers } = openRail({ listSessions: async () => [] });
  await settle();
  rail.openMemberMain(editor);
  expect(shown().type).toBe('session');
  setMembers(lead);
  // Replacing the fake team notifies nobody, so the rail has to be told that the members have
  // changed.
  rail.arrangeSessions();
  expect(shown()).toEqual({ type: 'principal' });
});

it('shows the real session of a member as soon as there is one', async () => {
  let sessions: TeamAgentSession[] = [];
  const { rail, shown, settle, readSessions } = openRail({ listSessions: async () => sessions });
  await settle();
  rail.openMemberMain(editor);
  expect(shown()).toMatchObject({ session: { sessionId: 't1:editor:main' } });
  sessions = [makeSession('real', 'a2', { role: 'main' })];
  await readSessions();
  expect(shown()).toMatchObject({ session: { sessionId: 'real' } });
});

it('leads from the conversation of a run that was removed to the lead', async () => {
  const run = makeSession('run', 'a1', { originSourceType: 'schedule', originSourceId: 's1' });
  let sessions = [run];
  const { rail, shown, settle, readSessions } = openRail({ listSessions: async () => sessions });
  await settle();
  // This session is in neither the previous list nor the next one, so its absence doesn't count as
  // a removal. The run further down is in the previous list and missing from the next, which does.
  rail.showSession(makeSession('begun', 'a1'), lead);
  await readSessions();
  expect(shown()).toMatchObject({ session: { sessionId: 'begun' } });
  rail.showSession(run, lead);
  sessions = [];
  await readSessions();
  expect(shown()).toEqual({ type: 'principal' });
});

it('keeps what another window has changed of a job that is paused or edited here', async () => {
  const opened = {
    name: 'Old',
    scheduleExpr: 'schedule:daily:09:00',
    timezone: 'UTC',
    promptTemplate: 'Old',
  };
  let stored = { ...opened, teamId: 't1', id: 's1', enabled: true };
  // Replaces the record whole, as a save does, so a field taken from an outdated copy would show
  // in the final comparison.
  const upsertTeamSchedule: RailClient['upsertTeamSchedule'] = async (input) => {
    stored = { ...input, id: 's1' };
    return stored;
  };
  const { rail, settle } = openRail({ listTeamSchedules: async () => [stored], upsertTeamSchedule });
  await settle();
  const shown = stored;
  rail.openEditor({ kind: 'schedule', schedule: shown });
  // Stands for the other window's edit. It makes a new object, so the copy held by the editor
  // keeps the old template.
  stored = { ...stored, promptTemplate: 'New' };
  await rail.changeSchedule(shown, { enabled: false });
  await rail.saveFromEditor({ ...shown, name: 'Mine' });
  // Three edits have to survive together: the name from the editor, the template from the other
  // window and the pause made in between.
  expect(stored).toEqual({ ...shown, name: 'Mine', promptTemplate: 'New', enabled: false });
});

it('shows a new job after saving, and the lead after its removal', async () => {
  let reports = [makeSession('report', 'a1')];
  const { rail, shown, settle } = openRail({ listSessions: async () => reports });
  await settle();
  const input = {
    teamId: 't1',
    name: '周报',
    scheduleExpr: 'x',
    timezone: 'UTC',
    promptTemplate: 'x',
    enabled: true,
  };
  // This filter would hide a job, so saving a new one has to switch it to 'schedule'.
  rail.setFilter('connector');
  rail.openEditor({ kind: 'schedule' });
  await rail.saveFromEditor(input);
  expect(rail.state.get()).toMatchObject({
    filter: 'schedule',
    editor: null,
    resource: { kind: 'schedule', id: 's2' },
  });

  rail.requestRemove({ kind: 'schedule', id: 's2' }, '周报');
  reports = [];
  expect(await rail.confirmRemove()).toBe(true);
  await settle();
  // With the report gone, the lead's list holds just the main conversation that stands in for a
  // missing session.
  expect(rail.state.get().sessions.get('a1')).toMatchObject([{ role: 'main' }]);
  expect(rail.state.get()).toMatchObject({ resource: null, removal: null });
  expect(shown()).toEqual({ type: 'principal' });
  expect(rail.schedules.get().value).toEqual([{ id: 's1', name: '晨会' }]);

  rail.openEditor({ kind: 'schedule' });
  // The save is left pending while the user opens a member. It may still store the job, but must
  // not bring it on show afterwards.
  const saving = rail.saveFromEditor(input);
  rail.openMemberMain(editor);
  await saving;
  expect(rail.state.get().resource).toBeNull();
});

it('keeps the question open when a job cannot be removed', async () => {
  const { rail, settle } = openRail({ removeTeamSchedule: async () => false });
  await settle();
  rail.requestRemove({ kind: 'schedule', id: 's1' }, '晨会');
  // An answer of false is handled like an error: the removal stays in the state with its message,
  // ready for another try.
  expect(await rail.confirmRemove()).toBe(false);
  expect(rail.state.get().removal).toMatchObject({ isRemoving: false, error: '移除定时任务失败' });
});
