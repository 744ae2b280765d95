import { recordOf, textOf } from '../../shared/api/json_record';
import { classifySendOutcome } from '../messages/records/send_outcome';
import { answerIdOf, changeMessages, userMessageIdOf } from './chat_state';
import { type ChatTurns, type ChatTurnsOptions, createChatTurns } from './chat_turns';
import type { Conversation } from './conversation';
import { withTurnId } from './messages/answer_changes';
import { createQuestions } from './questions';
import { refreshQueue } from './steer_notices';

/**
 * The turns of a project group. The session and the turn of a message are known with the daemon's answer, and the turn is
 * followed like those of others; until then nothing of the message stays.
 */
export function createGroupTurns(conversation: Conversation, options: ChatTurnsOptions): ChatTurns {
  const { projectId } = options;
  const { state } = conversation;
  const questions = createQuestions(state);

  return createChatTurns(conversation, options, questions, {
    unnamedSessionId: '',
    namesFiles: true,
    outcomeOfTurn: 'start',
    isConflict: ({ code, status }, reason) => code === reason || status === 409,
    begin: () => {},
    /** The daemon has begun a turn with the message, or has put it into the queue. */
    follow(requestId, answer) {
      const record = recordOf(answer);
      const [sessionId, turnId] = [textOf(record, 'sessionId'), textOf(record, 'turnId')];
      const isQueued = classifySendOutcome(answer) === 'queued';
      questions.hear(userMessageIdOf(requestId));
      if (isQueued) refreshQueue({ sessionId, projectId });
      // The conversation of another session shows it.
      if (isQueued || sessionId !== state.sessionId.get()) questions.withdraw(requestId);
      else if (turnId) {
        changeMessages(state, (messages) => withTurnId(messages, answerIdOf(requestId), requestId, turnId));
      }
    },
    fail: () => true,
    giveUp(requestId, failure) {
      if (!questions.giveBack(requestId)) questions.offerAgain(requestId, failure);
    },
    endSilence: () => {},
  });
}
