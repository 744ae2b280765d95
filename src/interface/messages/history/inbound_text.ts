import { inLocale } from '../../texts/bilingual_text';
import { extractOriginSource } from '../executions/origin_source';
import type { ChatMessage } from '../records/chat_message';
import { isText } from '../records/message_reading';

/** Frames that the daemon puts around the texts that reach an agent. */
const CHANNEL_CONTEXT = /<channel_context\b[^>]*>[\s\S]*?<\/channel_context>/g;
const CHANNEL_HEADER = /^\[ADR 0035 通道入站\][\s\S]*?收到来自 .+? 的纯净消息：\r?\n?/;
const USER_SAID = /^(?:.+?)?用户说：([\s\S]*)$/;
const CONTEXT_SNAPSHOT = /^<(context_snapshot|context_checkpoint)>[\s\S]*<\/\1>$/i;

export const joinTextParts = ({ parts }: Pick<ChatMessage, 'parts'>): string =>
  parts.flatMap((part) => (isText(part) && part.text.trim()) || []).join('\n');

const withoutEnvelope = (text: string): string =>
  text.replace(CHANNEL_CONTEXT, '').trimStart().replace(CHANNEL_HEADER, '').trim();

/** The text without its frame. */
export function cleanInboundUserText(text: string): string {
  const rest = withoutEnvelope(text);
  return USER_SAID.exec(rest)?.[1]?.trim() ?? rest;
}

/** A summary that the daemon keeps for the model alone. */
export function isContextCheckpointMessage(message: ChatMessage): boolean {
  if (message.id.startsWith('msg-ckpt-')) return true;
  if (message.role !== 'user') return false;
  const text = joinTextParts(message);
  return [text.trim(), cleanInboundUserText(text)].some((content) => CONTEXT_SNAPSHOT.test(content));
}

/** A message that reached an agent from outside, as its session shows it. */
export function inboundDisplayText(message: ChatMessage): string {
  const text = withoutEnvelope(joinTextParts(message));
  if (extractOriginSource(message) || USER_SAID.test(text)) return text;
  return `${inLocale({ zh: '用户说：', en: 'The user said: ' })}${text}`;
}
