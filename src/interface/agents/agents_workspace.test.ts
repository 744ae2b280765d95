/*
 * Closes the workspace while a message still waits for its conversation, and checks that the text
 * goes back to the sender and no chat starts. The bridge holds back the list of sessions, which
 * keeps the message waiting until the test answers.
 */
import { expect, it, vi } from 'vitest';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { textSubmission } from '../session_chat/messages/outgoing_message';
import { openAgentsWorkspace } from './agents_workspace';
import { TALK_TITLE } from './conversations/session_lanes';

it('gives back what was still on its way when the screen closed, since nobody would follow its turn', async () => {
  let answer = () => {};
  const { calls } = scriptBridge({
    getDaemonStatus: async () => ({
      state: 'connected',
      daemonUrl: '',
      error: null,
      daemonInfo: null,
    }),
    listAgents: async () => [{ id: 'iris', name: 'Iris' }],
    listTeams: async () => [],
    listSessions: () =>
      new Promise((resolve) => {
        // Each request puts its own resolver here, so `answer` settles the latest one.
        answer = () => resolve([{ sessionId: 's', projectId: 'iris', title: TALK_TITLE }]);
      }),
    getSessionHistory: async () => ({ messages: [] }),
    getPendingApprovals: async () => [],
    startChat: async () => {},
  });
  const workspace = openAgentsWorkspace('space');
  const close = workspace.connect();
  // An unknown agent would have its message given back at once, and the test would pass without
  // reaching the closed screen.
  await vi.waitFor(() => expect(workspace.profiles.profiles.get().has('iris')).toBe(true));
  await vi.waitFor(() => expect(workspace.isConnected.get()).toBe(true));
  workspace.selectAgent('iris');
  const giveBack = vi.fn();
  // Not awaited, since it can't settle before `answer` is called.
  const sending = workspace.sendUserMessage(textSubmission('Hi'), { leave() {}, forget() {}, giveBack });
  close();
  answer();
  expect([await sending, giveBack.mock.calls.length]).toEqual([false, 1]);
  expect(calls.map(([member]) => member)).not.toContain('startChat');
});
