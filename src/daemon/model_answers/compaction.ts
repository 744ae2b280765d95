import { recordOf } from '../../shared/api/json_record';
import { numberOrNull } from '../../shared/api/json_value';
import type { Turn } from '../chat/turn';
import { hasBegun, unreadResultsOf, whatWasSaid } from '../chat/what_was_said';
import { inSystemLanguage } from '../common/language';
import { Refusal } from '../common/refusal';
import type { ModelCandidate } from '../models/choose_model';
import { compactionsFor, estimateTokens, measureContext, NO_DRAFT, roomOf } from '../models/context_usage';
import { isScripted } from '../providers/scripted_models';
import type { Compaction, SessionHistory, SessionRecord, StoredMessage } from '../sessions/session_records';
import type { SpaceSettings } from '../settings/space_settings';
import { newId } from '../state/new_id';
import type { AnswerParts } from './answer_parts';
import { repeatMessage } from './conversation';
import { type PromptPrefix, writePromptPrefix } from './prompt_prefix';
import { sinceInstruction } from './reflection_material';
import { longestSummary, summarise } from './summary';

/** The share of a conversation that is left of it after a compaction by scripts, which write no summary. */
const SUMMARY_SHARE = 0.2;

const clearedMeanwhile = {
  zh: '对话已被清空，没有可压缩的内容。',
  en: 'The conversation has been cleared meanwhile.',
};

const nothingYet = { zh: '还没有可压缩的内容。', en: 'There is nothing to compact yet.' };

interface CompactionRequest {
  strategy: string;
  focus: string | null;
  /** The first message that the model goes on seeing as it is; without one the summary stands for them all. */
  fromSeq?: number;
  signal?: AbortSignal;
}

/** Results that the model has read are left out: what came of them stands in its answer. */
const withoutReadResults = (message: StoredMessage): StoredMessage => ({
  ...message,
  orderedParts: [{ type: 'text', text: message.content }, ...unreadResultsOf(message)],
});

const isAnswer = (message: StoredMessage): boolean => message.role === 'assistant' && hasBegun(message);

/**
 * What a summary of the messages before one of them is made of. Where a question is the last of them, its answer belongs to
 * that: models take an order behind a question for a part of it, and answer that.
 */
function whatIsSummarised(messages: readonly StoredMessage[], firstKept: number): StoredMessage[] {
  const read = messages.filter((message) => message.role === 'user' || isAnswer(message));
  const isOpen = read.findLast(({ seq }) => seq < firstKept)?.role === 'user';
  const answer = read.find(({ seq, role }) => seq >= firstKept && role === 'assistant');
  const end = isOpen && answer ? answer.seq + 1 : firstKept;
  return messages.filter(({ seq }) => seq < end).map(withoutReadResults);
}

/** Replaces what the model is given of the conversation by a summary; the history itself stays. */
export async function compact(
  daemon: AnswerParts,
  session: SessionRecord,
  chosen: ModelCandidate,
  { strategy, focus, fromSeq, signal }: CompactionRequest,
): Promise<Compaction> {
  const model = daemon.services.fitWindow(chosen.model);
  const room = roomOf(model);
  const stored = daemon.sessions.history(session);
  const history = { ...stored, compactions: compactionsFor(room, stored) };
  // Questions without an answer are no past, nor are results that nobody has read as long as there is room for them.
  const answers = history.messages.filter(isAnswer);
  if (fromSeq === undefined && unreadResultsOf(answers.at(-1)).length > 0) answers.pop();
  // The conversation may go on while the summary is being written.
  const firstKept = Math.min(fromSeq ?? history.nextSeq, (answers.at(-1)?.seq ?? -1) + 1);
  const isDone = fromSeq !== undefined && history.compactions.at(-1)?.fromSeq === firstKept;
  if (answers.length === 0 || isDone) throw new Refusal('failed_precondition', nothingYet);
  const said = whatWasSaid(history.messages, model).messages;
  const { text: summary, isOfAll } = await summarise(daemon, session, chosen, {
    history: { ...history, messages: whatIsSummarised(said, firstKept) },
    focus,
    takesHalf: fromSeq !== undefined,
    signal,
  });
  if (daemon.sessions.history(session).messages[0]?.id !== history.messages[0]?.id) {
    throw new Refusal('aborted', inSystemLanguage(clearedMeanwhile));
  }
  const prefix = isScripted(model) ? null : writePromptPrefix(daemon, session, room);
  const measure = (measured: SessionHistory | null) =>
    measureContext(model, measured, NO_DRAFT, prefix).usedTokens;
  // A service that has refused the whole has counted only a part of it.
  const uncounted = history.messages.map(({ metadataJson: _counted, ...message }) => message);
  const tokensBefore = Math.max(measure(history), measure({ ...history, messages: uncounted }));
  const compaction: Compaction = {
    id: newId('cmp'),
    createdAtUnixMs: Date.now(),
    strategy,
    focus,
    tokensBefore,
    tokensAfter: 0,
    fromSeq: firstKept,
    summaryTokens: summary
      ? estimateTokens(summary)
      : Math.ceil((tokensBefore - measure(null)) * SUMMARY_SHARE),
    ...(summary && { summary }),
    ...((fromSeq !== undefined || !isOfAll) && { room }),
  };
  compaction.tokensAfter = measure({ ...history, compactions: [compaction] });
  daemon.sessions.addCompaction(session, compaction);
  return compaction;
}

/** When a full context is compacted, and what is left of it, as the settings of the space say. */
function readStrategy({ all }: SpaceSettings, window: number) {
  const strategy = recordOf(all.contextStrategy);
  const read = (name: string, usual: number) => numberOrNull(strategy[name]) ?? usual;
  const isInTokens = strategy.watermarkMode === 'absolute_tokens';
  const inWindow = (percent: number) => (window * percent) / 100;
  return {
    isOn: strategy.enabled !== false,
    limit: isInTokens ? read('hardWatermarkTokens', 160_000) : inWindow(read('hardWatermarkPercent', 85)),
    target: isInTokens
      ? read('targetAfterCompactTokens', 48_000)
      : inWindow(read('targetAfterCompactPercent', 30)),
    keptTokens: read('protectedTailTokens', 24_000),
    keptTurns: read('protectedTailMinTurns', 4),
  };
}

/**
 * Has the earlier conversation summarised when it is about to outgrow the model; null as long as it isn't. `room` is what
 * the model can take beside its answer.
 */
export async function makeRoom(
  daemon: AnswerParts,
  { session, signal }: Pick<Turn, 'session' | 'signal'>,
  chosen: ModelCandidate,
  prefix: PromptPrefix,
  room: number,
): Promise<Compaction | null> {
  const { attachments, sessions, settings } = daemon;
  const model = daemon.services.fitWindow(chosen.model);
  const stored = sinceInstruction(daemon, session, sessions.history(session));
  const { messages } = whatWasSaid(stored.messages, model);
  const history = { ...stored, messages, compactions: compactionsFor(room, stored) };
  const strategy = readStrategy(settings, model.maxContextTokens);
  if (!strategy.isOn) return null;
  // The prefix can't be compacted.
  const withoutPrefix = (tokens: number) => Math.max(0, tokens - prefix.tokens);
  const limit = withoutPrefix(Math.min(strategy.limit, room));
  const target = withoutPrefix(strategy.target);
  const compacted = history.compactions.at(-1);
  const earlierSummary = compacted?.summaryTokens ?? 0;
  let tokens = earlierSummary;
  // The service's own count is exact, but it may have counted less than all of it.
  const earlier = { ...history, messages: history.messages.slice(0, -1) };
  const counted = withoutPrefix(measureContext(model, earlier, NO_DRAFT, prefix).usedTokens);
  let isFull = false;
  let turns = 0;
  let first: StoredMessage | undefined;
  let firstKept: StoredMessage | undefined;
  for (const message of history.messages.filter(({ seq }) => seq >= (compacted?.fromSeq ?? 0)).reverse()) {
    tokens += repeatMessage(attachments, session.sessionId, message, room)?.tokens ?? 0;
    isFull ||= tokens > limit || (!first && counted + tokens - earlierSummary > limit);
    // The latest turns stay as long as they leave half of the room, with the summary.
    const most = turns < strategy.keptTurns ? limit / 2 : Math.min(target, strategy.keptTokens);
    // The latest message is the one to be answered, however long it is.
    if (tokens - earlierSummary + longestSummary(room) > most) firstKept ??= first;
    if (isFull && firstKept) {
      const request = { strategy: 'auto', focus: null, fromSeq: firstKept.seq, signal };
      return compact(daemon, session, chosen, request);
    }
    if (message.role === 'user') turns += 1;
    first = message;
  }
  return null;
}
