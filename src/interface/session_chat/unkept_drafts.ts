import { isAttachmentDraftPart, normalizeComposerDraftParts } from '../composer/draft/draft_parts';
import type { UnsavedWork } from '../design/unsaved_work';
import { type ComposerDraftInput, isStorable } from '../stores/composer_draft_store';

const NAME_LENGTH = 40;

/** Unsent messages that would be lost with the page: their files, and texts that are too long to be stored. */
export function createUnkeptDrafts(listOwn: () => ComposerDraftInput[]): UnsavedWork {
  const listNames = () =>
    listOwn().flatMap(({ text, draftParts }) => [
      ...normalizeComposerDraftParts(draftParts)
        .filter(isAttachmentDraftPart)
        .map(({ name }) => name),
      ...(text === '' || isStorable(text) ? [] : [`${text.trim().slice(0, NAME_LENGTH).trimEnd()}…`]),
    ]);
  return {
    area: 'window',
    getName: () => listNames().join(', '),
    hasChanges: () => listNames().length > 0,
  };
}
