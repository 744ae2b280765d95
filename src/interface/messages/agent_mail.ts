import type { MessagePart } from './records/chat_message';
import { isFile, isText } from './records/message_reading';

/** In Chinese, as the daemon writes them. */
type MailKind = '回信' | '请求邮件' | '通知';

/** A mail between agents, as it stands in a user's message. */
export interface AgentMailBlock {
  /** Absent for the system and for senders from outside. */
  fromAgentId?: string;
  mailId: string;
  mailKind: MailKind;
  cleanBody: string;
}

const HEADER =
  /\[来自(?:智能体\s+([\w.-]+)\s+|外部来源)的(回信|请求邮件|通知|静默通知)\s+#([\w.-]+)(?:\s*·[^\]]{0,200})?\]/g;
/** Tells the agent what to do with the mail. */
const CLOSING_INSTRUCTION =
  /\n?（处理完毕后可调用\s+@tessarin\.core:agent\.send_mail(?:(?!（处理完毕后可调用).)*派生子会话处理）\s*$/s;

function textOfParts(parts: readonly MessagePart[]): string {
  if (parts.some(isFile)) return '';
  return parts.map((part) => (isText(part) ? part.text : '')).join('');
}

/** The mails of which a message consists, whose heads are Chinese; none when it is anything else. */
export function parseAgentMailBlocks(content: string | readonly MessagePart[]): AgentMailBlock[] {
  const text = (typeof content === 'string' ? content : textOfParts(content)).trim();
  if (!text.startsWith('[来自')) return [];
  const headers = [...text.matchAll(HEADER)];
  if (headers[0]?.index !== 0) return [];
  return headers.map((header, index) => {
    const [whole, sender, kind, mailId = ''] = header;
    const body = text.slice(header.index + whole.length, headers[index + 1]?.index);
    return {
      ...(sender && sender.toLowerCase() !== 'system' && { fromAgentId: sender }),
      mailId,
      mailKind: kind === '请求邮件' || kind === '回信' ? kind : '通知',
      cleanBody: body.replace(CLOSING_INSTRUCTION, '').trim(),
    };
  });
}
