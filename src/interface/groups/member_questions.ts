import { computed } from 'nanostores';
import { beginningOf } from '../../shared/limited_text';
import type { ToolApprovalPart } from '../messages/records/chat_message';
import { findQuestion, isToolPart } from '../messages/records/message_reading';
import { inlineAskOfPart, isAskToolName } from '../messages/tools/inline_ask';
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

let knownAsks: Readonly<Record<string, string>> = {};

/** By owner: how what they have asked with a card begins, as long as nobody has said anything after it. */
export const memberAsks = computed(groupLiveStore.agentMessages, (byOwner) => {
  const asks = Object.entries(byOwner).flatMap(([ownerKey, messages]) => {
    const latest = messages?.findLast(({ role }) => role === 'assistant' || role === 'user');
    const card = latest?.parts.findLast((part) => isToolPart(part) && isAskToolName(part.name));
    const ask = latest?.role === 'assistant' && card && isToolPart(card) && inlineAskOfPart(card)?.ask;
    return ask ? [[ownerKey, beginningOf(ask.question)] as const] : [];
  });
  knownAsks = keepSameEntries(knownAsks, Object.fromEntries(asks));
  return knownAsks;
});
