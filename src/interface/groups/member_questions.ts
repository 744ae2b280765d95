import { computed } from 'nanostores';
import type { ToolApprovalPart } from '../messages/records/chat_message';
import { findQuestion } from '../messages/records/message_reading';
import { keepSameEntries } from '../stores/share_unchanged';
import { groupLiveStore } from '../team_store/group_live_store';

let known: Readonly<Record<string, ToolApprovalPart>> = {};

/** By owner: what the members of the selected group wait for the user's word about. */
export const memberQuestions = computed(groupLiveStore.agentMessages, (byOwner) => {
  const questions = Object.entries(byOwner).flatMap(([ownerKey, messages]) => {
    const latest = messages?.findLast(({ role }) => role === 'assistant');
    const question = latest && findQuestion(latest);
    return question ? [[ownerKey, question] as const] : [];
  });
  known = keepSameEntries(known, Object.fromEntries(questions));
  return known;
});
