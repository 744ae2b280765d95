/*
 * Checks cleanLeadTranscript and summarizeAgentActivity on hand-made message objects, with no
 * store and nothing rendered. The first tests feed whole message lists through the cleaning and
 * compare the remaining texts or ids. The table of activities gives one streaming message at a
 * time to the summary, and the last test joins both by looking at the liveNarrative that the
 * cleaning adds.
 */
import { expect, it } from 'vitest';
import type { ChatMessage, MessagePart } from '../../messages/records/chat_message';
import type { AnyPart } from '../../messages/testing/any_part';
import { summarizeAgentActivity } from './activity_summary';
import { cleanLeadTranscript } from './lead_transcript';

/**
 * One id resolves to a name of its own and the rest to a general word, so a line with 林舟 proves
 * that the recipient went through the resolver.
 */
const names = { actorName: '沈禾', resolveAgentName: (id: string) => (id === 'a2' ? '林舟' : '智能体') };

/**
 * The fields are spread last, so a test can replace the default parts too, as the activity cases
 * do.
 */
const message = (id: string, text: string, fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: 'assistant',
  status: 'complete',
  createdAt: '',
  parts: [{ id: `${id}-text`, type: 'text', text }],
  ...fields,
});
const said = (text: string, fields: Partial<ChatMessage> = {}) =>
  message('u', text, { role: 'user', ...fields });

const header = '[ADR 0035 通道入站] 来自飞书。收到来自 王五 的纯净消息：\n';

it.each([
  [`<channel_context>{"a":1}</channel_context>\n${header}你好`, ['你好']],
  ['王五用户说：你好\n再见', ['你好\n再见']],
  ['<context_checkpoint>…</context_checkpoint>', []],
  ['你好', ['你好']],
])('shows what the user has really said: %j', (text, shown) => {
  const cleaned = cleanLeadTranscript([said(text)], names);
  // A checkpoint has to vanish as a message: its row expects an empty list, not a list with an
  // empty text.
  expect(cleaned.map(({ parts }) => parts.map((part: AnyPart) => part.text).join(''))).toEqual(shown);
});

it('leaves out the turns of schedules and connectors, also their answers without a turn', () => {
  const origin = { originSourceType: 'schedule', originSourceId: 'j1' } as const;
  const messages = [
    said('Hi', { id: 'u1', turnId: 't1' }),
    message('a1', 'Hello', { turnId: 't1' }),
    said('Every morning', { id: 'u2', turnId: 't2', ...origin }),
    message('a2', 'Done', { turnId: 't2' }),
    message('a3', 'And that, too'),
    said('Thanks', { id: 'u3' }),
    message('a4', 'Welcome'),
  ];
  // u2 has an origin, so its turn t2 is hidden and a2 with it. a3 has no turn and shares the fate
  // of the user message before it. u3 comes from the user and ends that, so a4 stays.
  expect(cleanLeadTranscript(messages, names).map(({ id }) => id)).toEqual(['u1', 'a1', 'u3', 'a4']);
});

const call = (name: string, input: object, state: MessagePart['state'] = 'success'): MessagePart => ({
  id: `${name}-${state}`,
  type: 'tool-call',
  callId: name,
  name,
  argumentsJson: JSON.stringify(input),
  state,
});

it.each<[parts: MessagePart[], line: string]>([
  [[], '沈禾 在思考'],
  [[{ id: 'r', type: 'reasoning', text: 'One\n## **Two**' }], '沈禾 在思考 · Two**'],
  [[call('chat.send', { recipient: 'a2', message: '看一下' }, 'running')], '沈禾 唤起了专家 林舟 · 看一下'],
  [
    [call('file.read', {}), call('ask_user', {}), call('shell.run', { command: 'npm  test' }, 'running')],
    '沈禾 在使用工具（终端命令执行） · 第 2 步 · npm test',
  ],
  [
    [call('tool.invoke', { toolName: 'file.read', input: { path: './src/main.ts' } }, 'running')],
    '沈禾 在使用工具（读取文件） · src/main.ts',
  ],
])('says in one line what an agent is doing', (parts, line) => {
  expect(summarizeAgentActivity(message('a', '', { status: 'streaming', parts }), names)).toBe(line);
});

it('tells of others at work, but not of the turn that the user follows', () => {
  const written = (id: string, fields: Partial<ChatMessage>) =>
    message(id, '', { status: 'streaming', turnId: 't1', ...fields });
  // Both messages have turn t1, and memberId alone sets their turn keys apart. The first one
  // streaming counts as the followed turn and gets no line.
  const shown = cleanLeadTranscript([written('a', {}), written('b', { memberId: 'm2' })], names);
  expect(shown.map(({ liveNarrative }) => liveNarrative)).toEqual([undefined, '沈禾 在思考']);
});
