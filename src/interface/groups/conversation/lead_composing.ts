import { atom, readonlyType } from 'nanostores';
import type { ContextStats } from '../../../shared/api/model_records';
import type { TeamAttachment } from '../../../shared/api/team_records';
import type { UploadTarget } from '../../composer/attachments/draft_uploads';
import {
  type ComposerSubmission,
  type Draft,
  isAttachmentDraftPart,
  mergeAdjacentTextParts,
  mergeDraftParts,
} from '../../composer/draft/draft_parts';
import { QUEUE_REFRESH_EVENT } from '../../composer/queue/queue_tray';
import { formatErrorMessage } from '../../design/notify';
import type { ChatMessage } from '../../messages/records/chat_message';
import { activeRoute } from '../../navigation/active_route';
import { createChatDraft } from '../../session_chat/chat_draft';
import { createComposing } from '../../session_chat/composing';
import { submissionOfMessage } from '../../session_chat/messages/outgoing_message';
import { followPageAnswers } from '../../session_chat/page_answers';
import { composerDraftStore, teamDraftKey } from '../../stores/composer_draft_store';
import { firePageEvent, pageEvents } from '../../stores/page_events';
import type { GroupLiveStore } from '../../team_store/group_live_store';
import { PRINCIPAL } from '../../team_store/group_state';
import type { TeamMessageMode } from '../../team_store/message_sender';
import { inLocale } from '../../texts/bilingual_text';
import { pendingSendQueue } from './pending_send_queue';

const CHARACTERS_A_TOKEN = 3;
const ATTACHMENT_TOKENS = 256;

const attachmentsOf = ({ parts }: ComposerSubmission): TeamAttachment[] =>
  parts.flatMap((part) =>
    part.type === 'text'
      ? []
      : { attachmentId: part.attachmentId, name: part.name ?? '', mimeType: part.mimeType ?? '' },
  );

/** The pictures of a draft are freed when it leaves the composer; the host still has them. */
const withoutPreviews = (draft: Draft): Draft =>
  draft.map((part) => (isAttachmentDraftPart(part) ? { ...part, previewUrl: undefined } : part));

/** What the lead's context holds, together with what stands in the composer. */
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

/** Where the attachments of a message to the lead belong. */
export async function findLeadTarget(store: GroupLiveStore): Promise<UploadTarget | null> {
  const projectId = store.agents.get()[PRINCIPAL]?.id;
  return projectId ? { projectId, sessionId: await store.ensureConversation(PRINCIPAL) } : null;
}

/** What the user says to the lead of a group. */
export function createLeadComposing(store: GroupLiveStore, spaceId: string, teamId: string) {
  const error = atom('');
  const draft = createChatDraft(composerDraftStore, () => teamDraftKey(spaceId, teamId) ?? '');
  draft.show(null);
  const composing = createComposing(draft, () => findLeadTarget(store));
  // Whoever writes on has read it, and may have mended the cause.
  draft.editor.typing.listen(() => error.set(''));
  const isExecuting = () => store.agents.get()[PRINCIPAL]?.executing === true;

  async function attempt(action: () => Promise<unknown>): Promise<boolean> {
    error.set('');
    try {
      await action();
      return true;
    } catch (failure) {
      error.set(formatErrorMessage(failure));
      return false;
    }
  }

  /** The composer is empty at once; what could not be sent comes back, before what was written since. */
  const sendDraft = (send: (submission: ComposerSubmission) => Promise<unknown>) =>
    composing.sendDraft(async (submission) => {
      if (submission.text.trim() === '' && submission.attachmentIds.length === 0) return;
      const sent = withoutPreviews(draft.parts.get());
      draft.setParts([]);
      const isSent = await attempt(() => send(submission));
      if (isSent) return;
      const since = draft.parts.get();
      draft.setParts(
        since.length === 0 ? sent : mergeAdjacentTextParts([...sent, { type: 'text', text: '\n' }, ...since]),
      );
    });

  const sendAs = (mode: TeamMessageMode) =>
    sendDraft((submission) => store.send(PRINCIPAL, submission.text, mode, attachmentsOf(submission)));

  /** Into the running turn, or as the beginning of one. */
  const currentMode = (): TeamMessageMode => (isExecuting() ? 'steer' : 'queue');

  function takePending(): void {
    const parts = pendingSendQueue.take(teamId);
    if (parts.length === 0) return;
    draft.setParts(mergeDraftParts(draft.parts.get(), parts));
    composing.focus();
  }

  return {
    ...composing,
    error: readonlyType(error),

    submit: () => sendAs(currentMode()),

    /** Says once more what got no answer. */
    retry(message: ChatMessage): void {
      const submission = submissionOfMessage(message);
      // The button that was pressed goes with the question.
      composing.focus();
      void attempt(() => store.send(PRINCIPAL, submission.text, currentMode(), attachmentsOf(submission)));
    },

    steer: () => sendAs('steer'),

    queue: () =>
      sendDraft(async (submission) => {
        await store.enqueuePending(PRINCIPAL, submission.text, attachmentsOf(submission));
        firePageEvent(pageEvents, QUEUE_REFRESH_EVENT, {
          sessionId: store.activeSessionIdFor(PRINCIPAL),
          projectId: store.agents.get()[PRINCIPAL]?.id ?? '',
        });
      }),

    stop(): void {
      void attempt(() => store.stopTurn(PRINCIPAL));
    },

    /** Rejects when there is none, so that nobody is told that the context was cleared. */
    async startNewConversation(): Promise<void> {
      if (isExecuting()) {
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
      const removals = [
        pendingSendQueue.pending.subscribe((pending) => {
          if (pending[teamId]) takePending();
        }),
        followPageAnswers({
          hasSession: (sessionId) => store.activeSessionIdFor(PRINCIPAL) === sessionId,
          isShown: () => activeRoute.isRouteActive('work'),
          onAnswer: (text) => void attempt(() => store.send(PRINCIPAL, text, currentMode())),
        }),
      ];
      return () => {
        for (const remove of removals) remove();
      };
    },
  };
}

export type LeadComposing = ReturnType<typeof createLeadComposing>;
