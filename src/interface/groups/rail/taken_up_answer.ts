import type { ChatMessage } from '../../messages/records/chat_message';
import {
  findQuestion,
  isAnswer,
  isOfUser,
  isRunning,
  isSteer,
  isToolPart,
  type Messages,
} from '../../messages/records/message_reading';

const isDone = (message: ChatMessage): boolean => !isRunning(message) && !findQuestion(message);

const isUnsettled = (message: ChatMessage): boolean =>
  !isDone(message) || message.parts.some((part) => isToolPart(part) && part.state === 'canceled');

/**
 * Whether the lead has told what a member answered, in the same turn: nobody needs to read the member's own words. An
 * answer bears the time of its question or of its end, so only questions tell when a turn has begun.
 */
export function isTakenUp(ofLead: Messages = [], ofMember: Messages = []): boolean {
  const answer = ofMember.findLast(isAnswer);
  if (!answer || !isDone(answer)) return false;
  const questions = ofLead.filter((message) => isOfUser(message) && !isSteer(message));
  const latest = questions.findLastIndex(({ createdAt }) => createdAt <= answer.createdAt);
  const [question, next] = [questions[latest], questions[latest + 1]];
  const turn = question ? ofLead.slice(ofLead.indexOf(question), next && ofLead.indexOf(next)) : [];
  const summary = turn.filter(isAnswer);
  if (!summary.some(({ parts }) => parts.some(isToolPart))) {
    // For a job, the lead has asked and told it in another conversation.
    return (ofMember.findLast(isOfUser)?.source ?? 'user') !== 'user';
  }
  // What the lead is still at, asks about or was cut off from stands there, with what it has heard so far.
  if (summary.some(isUnsettled)) return true;
  // Who has failed has nothing to tell that the lead would have left out.
  const isTold = answer.status === 'error' || summary.at(-1)?.status === 'complete';
  return isTold;
}
