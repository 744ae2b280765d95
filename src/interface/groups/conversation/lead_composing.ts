import type { ContextStats } from '../../../shared/api/model_records';
import { removeAll } from '../../../shared/removals';
import { type Draft, isAttachmentDraftPart, mergeDraftParts } from '../../composer/draft/draft_parts';
import { formatErrorMessage } from '../../design/notify';
import type { ChatMessage } from '../../messages/records/chat_message';
import { activeRoute } from '../../navigation/active_route';
import { createChatDraft } from '../../session_chat/chat_draft';
import type { ChatTurns } from '../../session_chat/chat_turns';
import { createComposing } from '../../session_chat/composing';
import { textSubmission } from '../../session_chat/messages/outgoing_message';
import { followPageAnswers } from '../../session_chat/page_answers';
import { learnWhetherTaken } from '../../session_chat/taken_messages';
import { composerDraftStore, teamDraftKey } from '../../stores/composer_draft_store';
import { type GroupLiveStore, groupLiveStore } from '../../team_store/group_live_store';
import { PRINCIPAL } from '../../team_store/group_state';
import { inLocale } from '../../texts/bilingual_text';
import { pendingSendQueue } from './pending_send_queue';

const CHARACTERS_A_TOKEN = 3;
const ATTACHMENT_TOKENS = 256;

/** The size of the lead's context together with the draft. */
export function withDraftUsage(stats: ContextStats | undefined, draft: Draft): ContextStats | null {
  if (!stats) return null;
  const length = draft.reduce((sum, part) => sum + (part.type === 'text' ? part.text.length : 0), 0);
  const draftTokens = Math.ceil(length / CHARACTERS_A_TOKEN);
  const fileTokens = ATTACHMENT_TOKENS * draft.filter(isAttachmentDraftPart).length;
  const { breakdown = {} } = stats;
  return {
    ...stats,
    usedTokens: (stats.usedTokens ?? 0) + draftTokens + fileTokens,
    breakdown: {
      ...breakdown,
      currentUser: { count: draftTokens, provenance: 'draft' },
      other: {
        count: (breakdown.other?.count ?? 0) + fileTokens,
        provenance: breakdown.other?.provenance ?? 'draft',
      },
    },
  };
}

/** The composer of a group's lead. */
function createLeadComposing(store: GroupLiveStore, spaceId: string, teamId: string) {
  const draft = createChatDraft(
    composerDraftStore,
    () => teamDraftKey(spaceId, teamId) ?? '',
    async (message) => {
      const { projectId, sessionId } = await store.findConversation(teamId, PRINCIPAL);
      // The lead's first conversation had no session yet.
      return learnWhetherTaken(projectId, { ...message, sessionId: message.sessionId || sessionId });
    },
  );
  const composing = createComposing(draft, () => store.ensureConversation(teamId, PRINCIPAL));
  const forgetFailure = () => store.talkFailure.set('');
  // Whoever writes on has read it, and may have mended the cause.
  draft.editor.typing.listen(forgetFailure);

  async function talk(act: (turns: ChatTurns) => Promise<unknown>): Promise<void> {
    forgetFailure();
    try {
      await act(store.talkTo(teamId, PRINCIPAL));
    } catch (failure) {
      store.tellTalkFailure(teamId, formatErrorMessage(failure));
    }
  }

  const sendBy = (way: 'send' | 'steer' | 'queue') =>
    composing.sendDraft((submission, sent) => talk((turns) => turns[way](submission, sent)));

  function takePending(): void {
    const parts = pendingSendQueue.take(teamId);
    if (parts.length === 0) return;
    draft.setParts(mergeDraftParts(draft.parts.get(), parts));
    composing.focus();
  }

  return {
    ...composing,

    submit: () => sendBy('send'),
    steer: () => sendBy('steer'),
    queue: () => sendBy('queue'),
    stop: () => talk((turns) => turns.stop()),

    /** Says once more what got no answer. */
    retry(message: ChatMessage): void {
      // The button that was pressed goes with the question.
      composing.focus();
      void talk((turns) => turns.retry(message));
    },

    /** Rejects when there is none, so that nobody is told that the context was cleared. */
    async startNewConversation(): Promise<void> {
      if (store.agents.get()[PRINCIPAL]?.executing) {
        throw new Error(
          inLocale({
            zh: '主理人正在执行，结束后再开启新会话。',
            en: 'The lead is still at work. Try again after that.',
          }),
        );
      }
      await store.startNewConversation();
    },

    /** Takes what other screens and the cards of the messages hand over; the answer ends that. */
    connect(): () => void {
      draft.show(null);
      return removeAll([
        draft.followStore(),
        pendingSendQueue.pending.subscribe((pending) => {
          if (pending[teamId]) takePending();
        }),
        followPageAnswers({
          hasSession: (sessionId) => store.activeSessionIdFor(PRINCIPAL) === sessionId,
          isShown: () => activeRoute.isRouteActive('work'),
          onAnswer(text) {
            const answer = textSubmission(text);
            void talk((turns) => turns.send(answer, draft.said(answer, null)));
          },
        }),
      ]);
    },
  };
}

export type LeadComposing = ReturnType<typeof createLeadComposing>;

const opened = new Map<string, LeadComposing>();

/** A group's composer is the same one each time that it shows, since a message may come back to it meanwhile. */
export function openLeadComposing(spaceId: string, teamId: string): LeadComposing {
  const key = `${spaceId}:${teamId}`;
  const composing = opened.get(key) ?? createLeadComposing(groupLiveStore, spaceId, teamId);
  opened.set(key, composing);
  return composing;
}
