import {
  findQuestion,
  isAnswer,
  isOfUser,
  isRunning,
  type Messages,
} from '../../messages/records/message_reading';

/** Whether the lead has told what a member answered, in the same turn: nobody needs to read the member's own words. */
export function isTakenUp(ofLead: Messages = [], ofMember: Messages = []): boolean {
  const question = ofLead.findLast(isOfUser);
  const summary = ofLead.findLast(isAnswer);
  const answer = ofMember.findLast(isAnswer);
  if (!question || !summary || !answer) return false;
  const areDone = [summary, answer].every((message) => !isRunning(message) && !findQuestion(message));
  return areDone && question.createdAt <= answer.createdAt && answer.createdAt <= summary.createdAt;
}
