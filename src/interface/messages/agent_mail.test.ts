/*
 * Checks two steps in showing mail between agents: splitting a message into its mails, and naming
 * the sender from its display data.
 */
import { expect, it } from 'vitest';
import { describeMailAuthor } from '../conversation/mail/mail_author';
import { parseAgentMailBlocks } from './agent_mail';

const instruction = '（处理完毕后可调用 @tessarin.core:agent.send_mail 回复，或派生子会话处理）';
const text = (content: string) => ({ id: 'p', type: 'text', text: content }) as const;

it('takes a message of mails apart', () => {
  // The instruction stands here twice: only the one that closes the mail may go, the one within
  // the sentence belongs to the text.
  const first = `[来自智能体 agt_a 的请求邮件 #m1 · 急] 请看 ${instruction} 再答\n\n${instruction}\n`;
  // Two mails without a line break between them; a silent notice counts as a plain one, and
  // `System` gives no sender.
  const second = '[来自外部来源的静默通知 #m2]二\n[来自智能体 System 的回信 #m3] 三';
  const mails = [
    { fromAgentId: 'agt_a', mailId: 'm1', mailKind: '请求邮件', cleanBody: `请看 ${instruction} 再答` },
    { mailId: 'm2', mailKind: '通知', cleanBody: '二' },
    { mailId: 'm3', mailKind: '回信', cleanBody: '三' },
  ];
  expect(parseAgentMailBlocks(`\n${first}${second}`)).toEqual(mails);
  expect(parseAgentMailBlocks([text(first), text(second)])).toEqual(mails);
  // A single part that is no text makes the whole message something other than mail.
  expect(parseAgentMailBlocks([text(first), { id: 'i', type: 'image' }])).toEqual([]);
  expect(parseAgentMailBlocks(`转发：${second}`)).toEqual([]);
});

it.each([
  [
    { title: ' 林一 ', subtitle: '设计' },
    { name: '林一', role: '设计' },
  ],
  [
    { title: '智能体', subtitle: 'AGT-7' },
    { name: '团队成员', role: '' },
  ],
  [
    { title: 'agt_a', subtitle: 'agt_a', avatar: ' a.png ' },
    { name: '团队成员', role: '', avatar: 'a.png' },
  ],
])('describes the sender %j', (display, author) => {
  expect(describeMailAuthor('agt_a', display)).toEqual({ agentId: 'agt_a', ...author });
});
