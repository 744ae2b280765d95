import type { ModelMessage } from 'ai';
import { chooseSessionModel } from '../agents/agent_model';
import type { ServiceCall } from '../chat/turn';
import { Refusal } from '../common/refusal';
import { BrokenOff } from '../model_client/broken_off';
import { describeFailure } from '../model_client/model_failure';
import type { ChosenModel, ModelCandidate } from '../models/choose_model';
import { compactionsFor, estimateTokens, roomOf } from '../models/context_usage';
import { isScripted } from '../providers/scripted_models';
import type { SessionHistory, SessionRecord } from '../sessions/session_records';
import { followUp } from '../state/follow_up';
import type { AnswerParts } from './answer_parts';
import { countTokens, cutMessage, readDocuments, repeatConversation } from './conversation';
import type { Question } from './question';
import { tellCalls } from './repeated_answer';
import { cutText } from './shared_room';

/** A small computer reads a long conversation for minutes. */
const TIME_LIMIT_MS = 15 * 60_000;

const INSTRUCTIONS = `Summarise the conversation for yourself: from now on you will have your summary in place of it.
Keep what was decided, found out and promised, names, numbers and open questions. Write in the language of the conversation, and write nothing but the summary.`;

/** A summary as long as the model's window would leave the conversation no room to go on. */
const SUMMARY_SHARE = 0.12;
const MOST_WORDS = 1000;
const TOKENS_PER_WORD = 2;
/** Models count their words badly, so one that has written too much is asked for a third of what it could write. */
const SHORTER = 3;
const FEWEST_WORDS = 50;
/** A small model may find no end, and answers nobody else meanwhile; so many times the length that a summary can have. */
const LONGEST_ANSWER = 2;
const BREAKS_OFF = '\n[Here the summary breaks off.]';

/** How long a summary is at most, in tokens, for a model with that much room. */
export const longestSummary = (room: number): number =>
  Math.min(room * SUMMARY_SHARE, MOST_WORDS * TOKENS_PER_WORD);

/** The model that the session's next message would most likely go to. */
export function findAnsweringModel(daemon: AnswerParts, session: SessionRecord): ChosenModel {
  const { messages } = daemon.sessions.history(session);
  const answer = messages.findLast(({ servingModelId }) => servingModelId !== undefined);
  const latest = daemon.chats.latestTurn(session)?.turn.chosen.target ?? {
    providerInstanceId: answer?.servingProvider,
    modelId: answer?.servingModelId,
  };
  try {
    return chooseSessionModel(daemon, session, latest);
  } catch {
    // The latest model is gone by now.
    return chooseSessionModel(daemon, session, {});
  }
}

interface SummaryRequest {
  /** As far as it is to be summarised. */
  history: SessionHistory;
  focus: string | null;
  /** Half a summary is better than none: there is no room for the conversation itself. */
  takesHalf: boolean;
  /** Ends the work; otherwise it has a limited time. */
  signal?: AbortSignal;
}

interface Summary {
  /** Null where scripts answer, which write none. */
  text: string | null;
  /** The model has read all that there is. */
  isOfAll: boolean;
}

/** The summary that the session's model writes. */
export async function summarise(
  daemon: AnswerParts,
  session: SessionRecord,
  chosen: ModelCandidate,
  { history, focus, takesHalf, signal }: SummaryRequest,
): Promise<Summary> {
  const { model } = chosen;
  if (isScripted(model)) return { text: null, isOfAll: true };
  const window = roomOf(daemon.services.fitWindow(model));
  const longest = longestSummary(window);
  const instructions = [
    INSTRUCTIONS,
    `Write ${Math.floor(longest / TOKENS_PER_WORD)} words at most.`,
    ...(focus === null ? [] : [`Above all keep this: ${focus}`]),
  ].join('\n');
  const ending = signal ?? AbortSignal.timeout(TIME_LIMIT_MS);
  await readDocuments(daemon.attachments, session.sessionId, history.messages, ending);
  const repeat = (repeated: SessionHistory, room: number) =>
    tellCalls(repeatConversation(daemon.attachments, session.sessionId, repeated, room).messages);
  const endless = Number.POSITIVE_INFINITY;
  const all = repeat({ ...history, compactions: compactionsFor(endless, history) }, endless);
  let isOfAll = true;
  /** The conversation as far back as there is room for it, with the question. */
  const ask = (room: number, order: string): ModelMessage[] => {
    const left = room - estimateTokens(instructions);
    // A single message may have been too long to be answered.
    const cut = repeat(history, left).map((message) => cutMessage(message, left));
    isOfAll = countTokens(cut) === countTokens(all);
    return [...cut, { role: 'user', content: order }];
  };
  const most = window * SUMMARY_SHARE;
  const longestAnswer = LONGEST_ANSWER * most;
  const isNearby = daemon.services.isNearby(model);
  const write = async (order: string) => {
    let text = '';
    let isStopped = false;
    const question: Question = {
      instructions,
      messages: ask(window, order),
      functions: [],
      shorten: (room) => ({ instructions, messages: ask(room, order), functions: [] }),
      isLast: true,
      signal: ending,
      count: (call: ServiceCall) => followUp(() => daemon.usage.addCall(session, call)),
    };
    const reply = await daemon.services.ask(chosen, question, async (type, piece) => {
      if (type === 'text') text += piece;
      if (!isNearby || text.length <= longestAnswer || estimateTokens(text) <= longestAnswer) return;
      isStopped = true;
      throw new BrokenOff({ kind: 'endless' }, 'The summary is far too long.');
    });
    text = text.trim();
    const isCut = reply.kind === 'answered' && reply.shortfall === 'limit';
    return { reply, text, isStopped, isWhole: !isCut && estimateTokens(text) <= most };
  };
  let written = await write('Write the summary now.');
  if (!written.isWhole) {
    const tokens = Math.min(estimateTokens(written.text), most);
    const words = Math.max(FEWEST_WORDS, Math.floor(tokens / SHORTER));
    written = await write(`Write the summary now, in ${words} words at most.`);
  }
  const { reply, text, isStopped, isWhole } = written;
  if (isStopped) return { text: cutText(text, most) + BREAKS_OFF, isOfAll };
  const names = { provider: model.providerInstanceId, model: model.modelId };
  if (reply.kind !== 'answered') throw new Refusal('unavailable', describeFailure(reply, names));
  const shortfall = reply.shortfall ?? (text === '' ? 'silent' : null);
  const isEnough = shortfall === null || (shortfall === 'limit' && takesHalf && text !== '');
  if (!isEnough)
    throw new Refusal('unavailable', describeFailure({ kind: shortfall, hasSpoken: false }, names));
  return { text: isWhole ? text : cutText(text, most) + BREAKS_OFF, isOfAll };
}
