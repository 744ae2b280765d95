/*
 * Checks the caching of group lists, the handling of an answer without a session, and that reading
 * an agent without a bridge throws directly. The fake clock decides when a cached list expires.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getAgent } from './agent_operations';
import { invalidateTeamListCache, listTeams, sendTeamMessage } from './team_operations';
import { removeBridge, scriptBridge } from './testing/scripted_bridge';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('reads the groups of a space once a second, unless it is told to forget', async () => {
  const bridge = scriptBridge({ listTeams: async () => [] });
  await Promise.all([listTeams('a'), listTeams('a'), listTeams(' a')]);
  await vi.advanceTimersByTimeAsync(900);
  await listTeams('a');
  invalidateTeamListCache();
  await listTeams('a');
  await vi.advanceTimersByTimeAsync(1000);
  await listTeams('a');
  await expect(listTeams(' ')).rejects.toThrow(
    new TypeError('listTeams: spaceId must be a non-empty string'),
  );
  // The two equal calls share a request, while ` a` has a key of its own. The list is still good
  // at 900, until it is forgotten; the one read then expires at 1900, exactly when the last call
  // comes. The blank id reaches no bridge.
  expect(bridge.calls.map(([, spaceId]) => spaceId)).toEqual(['a', ' a', 'a', 'a']);
});

it('takes a message without a session for lost', async () => {
  scriptBridge({ sendTeamMessage: async () => ({ sessionId: '' }) });
  const message = {
    spaceId: 's',
    teamId: 't',
    memberId: 'm',
    message: '',
    mode: 'queue',
    attachments: [],
  } as const;
  await expect(sendTeamMessage({ ...message, attachments: [] })).rejects.toThrow(
    '聊天服务未返回会话，消息状态无法确认。',
  );
});

it('refuses to read an agent at once', () => {
  removeBridge();
  // The call throws while it runs instead of returning a rejected promise, hence the function
  // around it.
  expect(() => getAgent('a')).toThrow('智能体服务仅可通过 tessarin 桌面端访问。');
});
