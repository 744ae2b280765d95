import { cleanInboundUserText } from '../../messages/history/inbound_text';
import type { ChatMessage } from '../../messages/records/chat_message';
import {
  createdAtMs,
  isAnswer,
  isOfUser,
  isSteer,
  type Messages,
  messageText,
} from '../../messages/records/message_reading';
import { isLocalUserMessage } from './local_user_message';

/** How much earlier than the page's the daemon's clock may put the same message. */
const LOCAL_STEER_MATCH_WINDOW_MS = 2000;

/** Each upload has an id of its own, so they tell the message even where it has no text. */
const attachmentIdsOf = ({ parts }: ChatMessage): string[] =>
  parts.flatMap(({ attachmentId }) => attachmentId || []);

/** Whether the pulled message at the index is the history's record of what this window sent. */
function settlesLocalSteer(pulled: Messages, index: number, local: ChatMessage): boolean {
  const record = pulled[index];
  if (!record || !isOfUser(record) || !isLocalUserMessage(local) || isLocalUserMessage(record)) return false;
  if (record.steerId && local.steerId) return record.steerId === local.steerId;

  if (local.inputMode === 'start' && local.turnId && local.turnId === record.turnId) return !isSteer(record);
  const files = attachmentIdsOf(local);
  if (files.length > 0 && files.every((id) => attachmentIdsOf(record).includes(id))) return true;
  const text = messageText(local);
  const answers = pulled.slice(index + 1).filter(isAnswer);
  const stored = messageText(record);
  const isSame = text === stored || text === cleanInboundUserText(stored);
  if (text === '' ? answers.length > 0 : !isSame) return false;
  if (isSteer(record)) return true;

  const sentAt = createdAtMs(local);
  const recordedAt = createdAtMs(record);
  const isRecordNear = recordedAt > 0 && recordedAt + LOCAL_STEER_MATCH_WINDOW_MS >= sentAt;
  /** It answers the record, however the two clocks differ. */
  const isLateEnough = (answeredAt: number) =>
    isRecordNear && answeredAt + LOCAL_STEER_MATCH_WINDOW_MS >= sentAt && answeredAt >= recordedAt;
  if (sentAt === 0 && answers.length > 0) return false;
  const times = answers.map(createdAtMs);
  if (sentAt > 0 && times.some((time) => time > 0 && time < sentAt && !isLateEnough(time))) return false;
  if (sentAt > 0 && recordedAt > 0) return isRecordNear;
  return answers.length === 0 && (text === '' || pulled.slice(0, index).some(isAnswer));
}

/** By the id of a live message: that of the pulled message which records it. */
type Records = ReadonlyMap<string, string>;

/** The local messages that the history records. */
function settleLocalSteers(pulled: Messages, live: Messages): Records {
  const records = new Map<string, string>();
  const reservedIds = new Set<string>();
  for (const local of live.filter(isLocalUserMessage)) {
    const record = pulled.find(
      ({ id }, index) => !reservedIds.has(id) && settlesLocalSteer(pulled, index, local),
    );
    if (!record) continue;
    records.set(local.id, record.id);
    reservedIds.add(record.id);
  }
  return records;
}

export function hasUnsettledLocalSteer(live: Messages, pulled: Messages): boolean {
  if (!live.some(isLocalUserMessage)) return false;
  const settled = settleLocalSteers(pulled, live);
  return live.some((message) => isLocalUserMessage(message) && !settled.has(message.id));
}

function isSameSteer(record: ChatMessage, steer: ChatMessage): boolean {
  if (record.steerId && steer.steerId) return record.steerId === steer.steerId;
  if (record.turnId && steer.turnId && record.turnId !== steer.turnId) return false;
  const text = messageText(steer);
  return text !== '' && text === messageText(record);
}

/** The live messages of the user that the history records, whoever sent them. */
export function settledSteerIds(pulled: Messages, live: Messages): Records {
  const settled = new Map(settleLocalSteers(pulled, live));
  const reservedIds = new Set(settled.values());
  const records = pulled.filter((message) => isSteer(message) && !reservedIds.has(message.id));
  for (const steer of live) {
    if (!isSteer(steer) || isLocalUserMessage(steer)) continue;
    const index = records.findIndex((record) => isSameSteer(record, steer));
    const record = records[index];
    if (!record) continue;
    settled.set(steer.id, record.id);
    records.splice(index, 1);
  }
  return settled;
}
