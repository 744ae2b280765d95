import { atom, map } from 'nanostores';
import { expect, it, vi } from 'vitest';
import type { Team } from '../../../shared/api/team_records';
import { createWindowChannel } from '../../data/window_channel';
import type { WorkView } from '../../groups/work_view';
import type { ChatMessage } from '../../messages/records/chat_message';
import { createProjectUnreadStore } from '../../stores/project_unread_store';
import { createSeenIdStore } from '../../stores/seen_id_store';
import { createMemoryPageStorage } from '../../stores/testing/memory_storage';
import { createWindowNews } from '../../stores/window_news';
import { PRINCIPAL } from '../../team_store/group_state';
import { followUnreadMarks } from './unread_marks';

const answer: ChatMessage = { id: 'a1', role: 'assistant', parts: [], createdAt: '', status: 'complete' };

/** Whoever tells something is heard by all windows. */
function connectWindows() {
  const events = new EventTarget();
  const postMessage = (data: unknown) => events.dispatchEvent(new MessageEvent('message', { data }));
  return createWindowNews(createWindowChannel(Object.assign(events, { postMessage })));
}

/** The user looks at the conversation with the lead. */
function followGroup(team: Team, news = connectWindows(), storage = createMemoryPageStorage()) {
  const agentMessages = map<Record<string, readonly ChatMessage[] | undefined>>({ [PRINCIPAL]: [answer] });
  const isShown = atom(true);
  const selectedTeam = atom<Team | null>(team);
  const view = atom<WorkView>({
    isDetail: true,
    teamId: 't',
    tab: 'conversation',
    conversation: { type: 'principal' },
  });
  const unread = createProjectUnreadStore(createSeenIdStore('tessarin:project-unread-seen:v1', storage));
  const store = { agentMessages, ownerOf: () => undefined };
  const onFoundUnread = vi.fn();
  const stop = followUnreadMarks({ store, unread, news, view, selectedTeam, isShown, onFoundUnread });
  return { agentMessages, isShown, selectedTeam, unread, onFoundUnread, stop };
}

it('marks a group whose lead waits for an approval or has answered, unless the user has seen it', () => {
  const running: ChatMessage = { ...answer, id: 'a2', status: 'streaming' };
  const waiting: ChatMessage = {
    ...running,
    parts: [
      {
        id: 'p',
        type: 'tool-approval',
        callId: 'x',
        name: 'run',
        argumentsJson: '',
        state: 'pending_approval',
      },
    ],
  };
  const { agentMessages, isShown, selectedTeam, unread, stop } = followGroup({
    id: 't',
    members: [{ id: 'm' }],
  });
  const marks = [running, waiting, { ...running, status: 'complete' as const }].map((message) => {
    isShown.set(false);
    agentMessages.set({ [PRINCIPAL]: [answer, message] });
    const isMarked = unread.memberUnread('t', PRINCIPAL);
    isShown.set(true);
    return [isMarked, unread.memberUnread('t', PRINCIPAL)];
  });
  // A member's mark goes with the member.
  isShown.set(false);
  for (const id of ['a1', 'a2']) agentMessages.setKey('m', [{ ...answer, id }]);
  const ofMember = [unread.anyUnread.get()];
  selectedTeam.set({ id: 't', members: [] });
  ofMember.push(unread.anyUnread.get());
  stop();
  expect(ofMember).toEqual([true, false]);
  expect(marks).toEqual([
    [false, false],
    [true, false],
    [true, false],
  ]);
});

it('keeps what was read when another member leads the group', () => {
  const [one, other] = [{ id: 'one' }, { id: 'other' }];
  const { agentMessages, isShown, selectedTeam, unread, stop } = followGroup({
    id: 't',
    members: [{ ...one, isLead: true }, other],
  });
  for (const id of ['b1', 'b2']) agentMessages.setKey('other', [{ ...answer, id }]);
  isShown.set(false);
  agentMessages.set({});
  selectedTeam.set({ id: 't', members: [one, { ...other, isLead: true }] });
  agentMessages.set({ [PRINCIPAL]: [{ ...answer, id: 'b2' }], one: [answer] });
  expect([PRINCIPAL, 'one'].map((lane) => unread.memberUnread('t', lane))).toEqual([true, false]);
  stop();
});

it('takes the mark of a group that the user has looked at in another window', () => {
  const news = connectWindows();
  const windows = [1, 2].map(() => followGroup({ id: 't', members: [{ id: 'm' }] }, news));
  const marks = () => windows.map(({ unread }) => unread.teamUnread('t'));
  for (const { isShown, agentMessages } of windows) {
    isShown.set(false);
    for (const id of ['b1', 'b2']) agentMessages.setKey('m', [{ ...answer, id }]);
  }
  const before = marks();
  windows[0]?.isShown.set(true);
  expect([before, marks()]).toEqual([
    [true, true],
    [false, false],
  ]);
  for (const { stop } of windows) stop();
});

it('tells of an unread answer that was there before the window, and of no later one', () => {
  const storage = createMemoryPageStorage();
  const found = ['a1', 'b1'].map((id) => {
    const { agentMessages, onFoundUnread, stop } = followGroup({ id: 't' }, undefined, storage);
    for (const next of [id, 'c1']) agentMessages.setKey('m', [{ ...answer, id: next }]);
    stop();
    return onFoundUnread.mock.calls.length;
  });
  expect(found).toEqual([0, 1]);
});
