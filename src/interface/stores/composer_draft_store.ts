import { parseRecord, recordOf } from '../../shared/api/json_record';
import { finiteOrNull } from '../../shared/api/json_value';
import { type PageStorage, pageStorage } from './page_storage';
import { LOCAL_SPACE_ID } from './workspace_store';

const STORAGE_KEY = 'tessarin:composer_drafts:v1';
const MAX_STORED_DRAFTS = 50;
const MAX_STORED_LENGTH = 65_536;

/** What stands unsent in a composer. Parts and attachments are the composer's own and kept as they come. */
export interface ComposerDraft {
  text: string;
  draftParts: readonly unknown[];
  draftAttachments: readonly unknown[];
  /** Grows with every change of any draft. */
  updatedAt: number;
}

export type ComposerDraftInput = Pick<ComposerDraft, 'text'> &
  Partial<Pick<ComposerDraft, 'draftParts' | 'draftAttachments'>>;

type Key = string | null | undefined;

export function assistantDraftKey(spaceId: Key, sessionId: Key): string {
  return `assistant:${spaceId?.trim() || LOCAL_SPACE_ID}:${sessionId?.trim() || '__default__'}`;
}

export function teamDraftKey(spaceId: Key, teamId: Key, role?: Key): string | null {
  const team = teamId?.trim();
  return team ? `team:${spaceId?.trim() || LOCAL_SPACE_ID}:${team}:${role?.trim() || 'principal'}` : null;
}

/** Drafts live in memory; the texts of the latest ones also outlive the page. */
export function createComposerDraftStore(storage: PageStorage) {
  type StoredTexts = Map<string, Pick<ComposerDraft, 'text' | 'updatedAt'>>;
  const drafts = new Map<string, ComposerDraft>();
  let lastStamp = 0;

  function readTexts(): StoredTexts {
    const texts: StoredTexts = new Map();
    for (const [key, value] of Object.entries(parseRecord(storage.read(STORAGE_KEY) ?? '') ?? {})) {
      const { text, updatedAt } = recordOf(value);
      if (typeof text === 'string') texts.set(key, { text, updatedAt: finiteOrNull(updatedAt) ?? 0 });
    }
    return texts;
  }

  function writeTexts(texts: StoredTexts): void {
    const latest = [...texts]
      .sort(([leftKey, left], [rightKey, right]) => {
        return right.updatedAt - left.updatedAt || (leftKey < rightKey ? -1 : 1);
      })
      .slice(0, MAX_STORED_DRAFTS);
    storage.write(STORAGE_KEY, JSON.stringify(Object.fromEntries(latest)));
  }

  function get(key: Key): ComposerDraft | null {
    if (!key) return null;
    let draft = drafts.get(key);
    if (!draft) {
      const stored = readTexts().get(key);
      if (!stored) return null;
      draft = { ...stored, draftParts: [], draftAttachments: [] };
      drafts.set(key, draft);
    }
    return { ...draft, draftParts: [...draft.draftParts], draftAttachments: [...draft.draftAttachments] };
  }

  function removeWhere(isRemoved: (key: string) => boolean): void {
    for (const key of drafts.keys()) if (isRemoved(key)) drafts.delete(key);
    const texts = readTexts();
    const removed = [...texts.keys()].filter(isRemoved);
    for (const key of removed) texts.delete(key);
    if (removed.length > 0) writeTexts(texts);
  }

  function clear(key: Key): void {
    if (key) removeWhere((other) => other === key);
  }

  function set(key: Key, { text, draftParts = [], draftAttachments = [] }: ComposerDraftInput): void {
    if (!key) return;
    if (text === '' && draftParts.length === 0 && draftAttachments.length === 0) {
      clear(key);
      return;
    }
    lastStamp = Math.max(Date.now(), lastStamp + 1);
    drafts.set(key, {
      text,
      draftParts: [...draftParts],
      draftAttachments: [...draftAttachments],
      updatedAt: lastStamp,
    });
    const texts = readTexts();
    // A text that is too long to store must not leave an older one behind.
    if (text.length <= MAX_STORED_LENGTH) texts.set(key, { text, updatedAt: lastStamp });
    else if (!texts.delete(key)) return;
    writeTexts(texts);
  }

  return {
    get,
    set,
    clear,

    /** Moves a draft to a key that has none, as when a new conversation gets its real id. */
    promote(fromKey: Key, toKey: Key): void {
      const draft = get(fromKey);
      if (!draft || !toKey || fromKey === toKey || get(toKey)) return;
      set(toKey, draft);
      clear(fromKey);
    },

    clearByPrefix(prefix: Key): void {
      if (prefix) removeWhere((key) => key.startsWith(prefix));
    },
  };
}

export const composerDraftStore = createComposerDraftStore(pageStorage);
