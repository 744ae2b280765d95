import { atom, computed, readonlyType } from 'nanostores';
import { createDraftUploads, type UploadTarget } from '../composer/attachments/draft_uploads';
import { resourceToDraftParts } from '../composer/attachments/quoted_resource';
import type { ComposerSubmission, Draft } from '../composer/draft/draft_parts';
import { isAttachmentDraftPart, mergeDraftParts } from '../composer/draft/draft_parts';
import type { ResourceQuote } from '../resources/resource_quote';
import type { ChatDraft, SentDraft } from './chat_draft';

type SendDraft = (submission: ComposerSubmission, draft: SentDraft) => Promise<unknown>;

/** A screen's composer: its draft, the uploads of the files in it, and how it is sent. */
export function createComposing(draft: ChatDraft, findTarget: () => Promise<UploadTarget | null>) {
  const isBusy = atom(false);
  const uploads = createDraftUploads(findTarget, draft.place);

  return {
    draft,
    uploads,
    isBusy: readonlyType(isBusy),
    /** There is something to send, and nothing on its way. */
    canSend: computed(
      [draft.parts, isBusy],
      (parts, busy) =>
        !busy &&
        parts.some(
          (part) => isAttachmentDraftPart(part) || (part.type === 'text' && part.text.trim() !== ''),
        ),
    ),
    /** Has the user write on. */
    focus: draft.editor.focus,

    /** Sends the draft. A second press meanwhile does nothing, or it would go out twice. */
    async sendDraft(send: SendDraft): Promise<void> {
      if (isBusy.get()) return;
      isBusy.set(true);
      const place = draft.place.get();
      const change = draft.changeLater();
      try {
        const before = draft.parts.get();
        const parts = await uploads.bringAlong(before);
        // The user may write on meanwhile.
        const bring = (now: Draft) => now.map((part) => parts?.[before.indexOf(part)] ?? part);
        if (!parts || (parts !== before && !change(bring))) return;
        // Another conversation's draft is none of this.
        if (place !== draft.place.get()) return;
        await send(draft.submission(), draft.sent());
        uploads.forgetMissing(place);
      } finally {
        isBusy.set(false);
      }
    },

    async quoteResource(resource: ResourceQuote): Promise<void> {
      const target = await findTarget();
      // Only this conversation can use what is uploaded for it, and the user may go to another one meanwhile.
      const change = draft.changeLater();
      const quoted = target ? await resourceToDraftParts(resource, target) : [];
      if (quoted.length > 0 && change((parts) => mergeDraftParts(parts, quoted))) draft.editor.focus();
    },
  };
}

export type Composing = ReturnType<typeof createComposing>;
