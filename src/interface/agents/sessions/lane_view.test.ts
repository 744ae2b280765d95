/*
 * Checks with one and the same user message that withoutInstructions drops it in the reflection
 * lane but hands back the very array in the user lane, as toBe compares identity.
 */
import { expect, it } from 'vitest';
import { makeChatMessage, makeMessagePart } from '../../messages/records/chat_message';
import { withoutInstructions } from './lane_view';

it('hides what the system tells an agent, and nothing that the user has said', () => {
  const text = '复盘近期工作，列出三点';
  const parts = [makeMessagePart({ id: 'part', type: 'text', text })];
  const createdAt = '2026-01-02T03:04:05Z';
  const said = [makeChatMessage({ id: 'message', role: 'user', status: 'complete', createdAt, parts })];
  expect(withoutInstructions('reflection', said)).toEqual([]);
  expect(withoutInstructions('user', said)).toBe(said);
});
