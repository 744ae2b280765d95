import { atom, readonlyType } from 'nanostores';
import { createDraftUploads, type UploadTarget } from '../composer/attachments/draft_uploads';
import { resourceToDraftParts } from '../composer/attachments/quoted_resource';
import type { ComposerSubmission } from '../composer/draft/draft_parts';
import { mergeDraftParts } from '../composer/draft/draft_parts';
import type { ResourceQuote } from '../resources/resource_quote';
import type { ChatDraft, SentDraft } from './chat_draft';

type SendDraft = (submission: ComposerSubmission, draft: SentDraft) => Promise<unknown>;

/** What stands in a composer, the files that are added to it, and how it leaves. */
export function createComposing(draft: ChatDraft, findTarget: () => Promise<UploadTarget | null>) {
  const isBusy = atom(false);
  const focusCount = atom(0);
  const focus = () => focusCount.set(focusCount.get() + 1);

  return {
    draft,
    uploads: createDraftUploads(findTarget),
    isBusy: readonlyType(isBusy),
    /** Grows when the user should go on writing. */
    focusCount: readonlyType(focusCount),
    focus,

    /** One sending at a time, so that a second press sends nothing twice. */
    async sendDraft(send: SendDraft): Promise<void> {
      if (isBusy.get()) return;
      isBusy.set(true);
      try {
        const submission = draft.submission();
        await send(submission, draft.sent(submission));
      } finally {
        isBusy.set(false);
      }
    },

    async quoteResource(resource: ResourceQuote): Promise<void> {
      const target = await findTarget();
      const quoted = target ? await resourceToDraftParts(resource, target) : [];
      if (quoted.length === 0) return;
      draft.setParts(mergeDraftParts(draft.parts.get(), quoted));
      focus();
    },
  };
}

export type Composing = ReturnType<typeof createComposing>;
