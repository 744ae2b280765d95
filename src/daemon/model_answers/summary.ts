import { chooseSessionModel } from '../agents/agent_model';
import { Refusal } from '../common/refusal';
import { describeFailure } from '../model_client/model_failure';
import type { ChosenModel } from '../models/choose_model';
import { estimateTokens } from '../models/context_usage';
import { isScripted } from '../providers/scripted_models';
import type { SessionHistory, SessionRecord } from '../sessions/session_records';
import type { AnswerParts } from './answer_parts';
import { readDocuments, repeatConversation } from './conversation';
import { withoutCalls } from './repeated_answer';

/** A small computer reads a long conversation for minutes. */
const TIME_LIMIT_MS = 15 * 60_000;

const INSTRUCTIONS = `Summarise the conversation for yourself: from now on you will have your summary in place of it.
Keep what was decided, found out and promised, names, numbers and open questions. Write in the language of the conversation, and write nothing but the summary.`;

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
    // It is gone by now.
    return chooseSessionModel(daemon, session, {});
  }
}

interface SummaryRequest {
  /** As far as it is to be summarised. */
  history: SessionHistory;
  focus: string | null;
  /** Ends the work; otherwise it has a limited time. */
  signal?: AbortSignal;
}

/** What the session's model keeps of the conversation; null where scripts answer, which keep nothing. */
export async function summarise(
  daemon: AnswerParts,
  session: SessionRecord,
  chosen: ChosenModel,
  { history, focus, signal }: SummaryRequest,
): Promise<string | null> {
  const { model } = chosen;
  if (isScripted(model)) return null;
  const instructions = focus === null ? INSTRUCTIONS : `${INSTRUCTIONS}\nAbove all keep this: ${focus}`;
  const { maxContextTokens, maxOutputTokens } = daemon.services.fitWindow(model);
  const room = maxContextTokens - maxOutputTokens - estimateTokens(instructions);
  const ending = signal ?? AbortSignal.timeout(TIME_LIMIT_MS);
  await readDocuments(daemon.attachments, session.sessionId, history.messages, ending);
  const repeated = repeatConversation(daemon.attachments, session.sessionId, history, room);
  let summary = '';
  const question = {
    instructions,
    messages: [
      ...withoutCalls(repeated.messages),
      { role: 'user' as const, content: 'Write the summary now.' },
    ],
    functions: [],
    retries: 1,
    signal: ending,
  };
  const reply = await daemon.services.ask(chosen, question, async (type, text) => {
    if (type === 'text') summary += text;
  });
  if (reply.kind === 'answered' && summary.trim() !== '') return summary.trim();
  const names = { provider: model.providerInstanceId, model: model.modelId };
  const failure = reply.kind === 'answered' ? { kind: 'cut' as const, hasSpoken: false } : reply;
  throw new Refusal('unavailable', describeFailure(failure, names));
}
