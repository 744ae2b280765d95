import {
  findQuestion,
  isAnswer,
  isOfUser,
  isRunning,
  isSteer,
  isToolPart,
  type Messages,
} from '../../messages/records/message_reading';

/**
 * Whether the lead has told what a member answered, in the same turn: nobody needs to read the member's own words. An
 * answer bears the time of its question or of its end, so only questions tell when a turn has begun.
 */
export function isTakenUp(ofLead: Messages = [], ofMember: Messages = []): boolean {
  const answer = ofMember.findLast(isAnswer);
  if (!answer) return false;
  const questions = ofLead.filter((message) => isOfUser(message) && !isSteer(message));
  const question = questions.findLast(({ createdAt }) => createdAt <= answer.createdAt);
  if (!question) return false;
  const next = questions[questions.indexOf(question) + 1];
  const summary = ofLead.slice(ofLead.indexOf(question), next && ofLead.indexOf(next)).filter(isAnswer);
  const areDone = [answer, ...summary].every((message) => !isRunning(message) && !findQuestion(message));
  const hasAsked = summary.some(({ parts }) => parts.some(isToolPart));
  // Who has failed has nothing to tell that the lead would have left out.
  const isTold = answer.status === 'error' || summary.at(-1)?.status === 'complete';
  return areDone && hasAsked && isTold;
}
