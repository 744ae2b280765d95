import { isNonBlankText } from '../../../shared/api/json_value';
import type { ChatMessage, MessagePart } from '../../messages/records/chat_message';
import { dividedParts } from '../../messages/records/long_text';
import { isToolPart } from '../../messages/records/message_reading';
import { type ChannelTurnView, parseChannelToolCall } from '../../messages/tools/channel_tool_call';
import { type InlineAsk, inlineAskOfPart, isAskToolName } from '../../messages/tools/inline_ask';
import { groupReasoningParts, groupToolParts, type PartGroupItem } from '../../tool_cards/groups/part_groups';
import { foldLongText } from './long_answer';

/** What stands in one place of an assistant's message. */
export type MessageItem =
  | PartGroupItem
  | { kind: 'ask'; part: MessagePart; ask: InlineAsk }
  | { kind: 'channel-turn'; part: MessagePart; view: ChannelTurnView }
  | { kind: 'folded-text'; key: string; parts: readonly MessagePart[] };

export type ItemPlace = 'activity' | 'text' | 'card';

/** A finished call of a messaging or connector tool; others answer null. */
function readChannelTurn(part: MessagePart): ChannelTurnView | null {
  const { type, state, name, argumentsJson, resultText, isError } = part;
  const isOver = state === 'done' || state === 'success' || (type === 'tool-result' && state === undefined);
  if (!isToolPart(part) || !isOver) return null;
  const view = parseChannelToolCall({ name, argumentsJson, output: resultText, state, isError });
  return view?.failed ? null : view;
}

function showAsk(item: PartGroupItem): MessageItem {
  if (item.kind !== 'single' || !isToolPart(item.part) || !isAskToolName(item.part.name)) return item;
  const found = inlineAskOfPart(item.part);
  return found ? { kind: 'ask', ...found } : item;
}

interface ItemOptions {
  isLive: boolean;
  /** Shows what was read from and sent to channels as such, not as calls of tools. */
  showsChannelTurns?: boolean;
}

/** The parts of an assistant's message as they are shown: routine calls and reasoning are folded. */
export function readMessageItems(
  parts: readonly MessagePart[],
  { isLive, showsChannelTurns = false }: ItemOptions,
): readonly MessageItem[] {
  const items: MessageItem[] = [];
  let run: MessagePart[] = [];
  const closeRun = (isStreaming: boolean) => {
    items.push(...groupReasoningParts(groupToolParts(run), isStreaming).map(showAsk));
    run = [];
  };
  for (const part of dividedParts(parts)) {
    const view = showsChannelTurns ? readChannelTurn(part) : null;
    if (!view) {
      run.push(part);
      continue;
    }
    closeRun(false);
    items.push({ kind: 'channel-turn', part, view });
  }
  closeRun(isLive);
  return foldLongText(items);
}

export const keyOfItem = (item: MessageItem, index: number): string =>
  `${'key' in item ? item.key : item.part.id}:${index}`;

const partsOf = (item: MessageItem): readonly MessagePart[] => ('parts' in item ? item.parts : [item.part]);

/** Items are made anew with every change of the message; the parts tell whether there is anything to redraw. */
export function isSameItem(left: MessageItem, right: MessageItem): boolean {
  const parts = partsOf(right);
  return (
    left.kind === right.kind &&
    partsOf(left).length === parts.length &&
    partsOf(left).every((part, index) => part === parts[index]) &&
    (left.kind !== 'reasoning-group' ||
      (right.kind === 'reasoning-group' && left.isStreaming === right.isStreaming))
  );
}

export interface WordRules {
  /** Of a member at work, a conversation shows what it does, not what it says. */
  showsWords: boolean;
  /** The message ends with its error, which some texts only repeat. */
  hasError: boolean;
}

/** How an item stands among the others: as a line of activity, as text, as a card; null when it doesn't show. */
export function placeOfItem(item: MessageItem, { showsWords, hasError }: WordRules): ItemPlace | null {
  switch (item.kind) {
    case 'tool-group':
      return 'activity';
    case 'reasoning-group':
      return showsWords ? 'activity' : null;
    case 'folded-text':
      return showsWords ? 'text' : null;
    case 'single':
      break;
    default:
      return 'card';
  }
  const { type, text = '', state } = item.part;
  const isWritten = showsWords && text.trim() !== '';
  switch (type) {
    case 'tool-call':
    case 'tool-result':
      return 'activity';
    case 'tool-approval':
      return state === 'pending_approval' ? 'card' : 'activity';
    case 'reasoning':
    case 'thinking':
      return isWritten ? 'activity' : null;
    case 'text':
      return isWritten && !(hasError && text.trimStart().startsWith('\u26a0\ufe0f')) ? 'text' : null;
    default:
      return 'card';
  }
}

export const hasWords = (parts: readonly MessagePart[]): boolean =>
  parts.some(({ type, text }) => type === 'text' && Boolean(text));

/** The words of a message, for the clipboard. */
export const copyTextOf = (parts: readonly MessagePart[]): string =>
  parts.flatMap(({ type, text }) => (type === 'text' && text ? text : [])).join('\n\n');

/** Whether the message adds nothing but lines of tool calls, which then stand close to those around it. */
export function isPureToolMessage(
  { role, memberId }: Pick<ChatMessage, 'role' | 'memberId'>,
  parts: readonly MessagePart[],
  isInDrawer: boolean,
): boolean {
  if (role !== 'assistant') return false;
  if (memberId) {
    const isWaiting = ({ type, state }: MessagePart) =>
      type === 'tool-approval' || state === 'pending_approval';
    return !isInDrawer && !parts.some(isWaiting);
  }
  const shown = parts.filter(({ type, text }) => type !== 'text' || isNonBlankText(text));
  return shown.length > 0 && shown.every(isToolPart);
}
