import { parseRecord, recordOf } from '../../shared/api/json_record';
import { finiteOrNull } from '../../shared/api/json_value';
import { onStoredElsewhere, pageEvents } from './page_events';
import { type PageStorage, pageStorage } from './page_storage';
import { LOCAL_SPACE_ID } from './workspace_store';

const STORAGE_KEY = 'tessarin:composer_drafts:v1';
const MAX_STORED_DRAFTS = 50;
const MAX_STORED_LENGTH = 65_536;
const SAVE_DELAY_MS = 500;

/** What stands unsent in a composer. Parts and attachments are the composer's own and kept as they come. */
interface ComposerDraft {
  text: string;
  draftParts: readonly unknown[];
  draftAttachments: readonly unknown[];
  /** Grows with every change of any draft. */
  updatedAt: number;
}

type ComposerDraftInput = Pick<ComposerDraft, 'text'> &
  Partial<Pick<ComposerDraft, 'draftParts' | 'draftAttachments'>>;

type Key = string | null | undefined;

export function assistantDraftKey(spaceId: Key, sessionId: Key): string {
  return `assistant:${spaceId?.trim() || LOCAL_SPACE_ID}:${sessionId?.trim() || '__default__'}`;
}

export function teamDraftKey(spaceId: Key, teamId: Key, role?: Key): string | null {
  const team = teamId?.trim();
  return team ? `team:${spaceId?.trim() || LOCAL_SPACE_ID}:${team}:${role?.trim() || 'principal'}` : null;
}

/**
 * Drafts live in memory; the texts of the latest ones also outlive the page. Those are written as a whole, so not with
 * each letter, and by `leave` when the page goes. All windows write there: a draft that is sent or deleted in one of them
 * takes no other window's text along.
 */
export function createComposerDraftStore(storage: PageStorage, events: EventTarget = pageEvents) {
  type StoredTexts = Map<string, Pick<ComposerDraft, 'text' | 'updatedAt'>>;
  /** Null for a draft that is gone, though the storage may still have its text. */
  const drafts = new Map<string, ComposerDraft | null>();
  const unsavedKeys = new Set<string>();
  /** What was written in this window, and not read from another one's. */
  const ownKeys = new Set<string>();
  /** The stamps of the stored texts that this window has read or written. */
  const knownStamps = new Map<string, number>();
  let delay: ReturnType<typeof setTimeout> | undefined;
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

  function save(): void {
    clearTimeout(delay);
    delay = undefined;
    if (unsavedKeys.size === 0) return;
    const texts = readTexts();
    for (const key of unsavedKeys) {
      const { text, updatedAt } = drafts.get(key) ?? {};
      if (text !== undefined && updatedAt !== undefined && text.length <= MAX_STORED_LENGTH) {
        texts.set(key, { text, updatedAt });
        knownStamps.set(key, updatedAt);
      } else if (texts.get(key)?.updatedAt === knownStamps.get(key)) {
        // A text that is too long to store must not leave an older one behind, either.
        texts.delete(key);
      }
    }
    unsavedKeys.clear();
    writeTexts(texts);
  }

  /** The page goes. Where another window has stored its own text since, this one's would be gone with the page. */
  function leave(): void {
    // Null when the user has deleted all drafts.
    if (storage.read(STORAGE_KEY) !== null) {
      const texts = readTexts();
      for (const key of ownKeys) if (texts.get(key)?.text !== drafts.get(key)?.text) unsavedKeys.add(key);
    }
    save();
  }

  function saveSoon(key: string): void {
    unsavedKeys.add(key);
    delay ??= setTimeout(save, SAVE_DELAY_MS);
  }

  function change(key: string, draft: ComposerDraft | null): void {
    drafts.set(key, draft);
    if (draft) ownKeys.add(key);
    else ownKeys.delete(key);
    saveSoon(key);
  }

  // There is one place for each conversation, which another window may have taken and then emptied.
  onStoredElsewhere(events, STORAGE_KEY, () => {
    // The user has deleted all drafts.
    if (storage.read(STORAGE_KEY) === null) return;
    const texts = readTexts();
    for (const key of ownKeys) if (!texts.has(key)) saveSoon(key);
  });

  function get(key: Key): ComposerDraft | null {
    if (!key) return null;
    let draft = drafts.get(key);
    if (draft === undefined) {
      const stored = readTexts().get(key);
      draft = stored ? { ...stored, draftParts: [], draftAttachments: [] } : null;
      if (draft) {
        drafts.set(key, draft);
        knownStamps.set(key, draft.updatedAt);
      }
    }
    return (
      draft && { ...draft, draftParts: [...draft.draftParts], draftAttachments: [...draft.draftAttachments] }
    );
  }

  function clear(key: Key): void {
    if (get(key) && key) change(key, null);
  }

  function set(key: Key, { text, draftParts = [], draftAttachments = [] }: ComposerDraftInput): void {
    if (!key) return;
    if (text === '' && draftParts.length === 0 && draftAttachments.length === 0) {
      clear(key);
      return;
    }
    lastStamp = Math.max(Date.now(), lastStamp + 1);
    change(key, {
      text,
      draftParts: [...draftParts],
      draftAttachments: [...draftAttachments],
      updatedAt: lastStamp,
    });
  }

  return {
    get,
    set,
    clear,
    save,
    leave,

    /** Moves a draft to a key that has none, as when a new conversation gets its real id. */
    promote(fromKey: Key, toKey: Key): void {
      const draft = get(fromKey);
      if (!draft || !toKey || fromKey === toKey || get(toKey)) return;
      set(toKey, draft);
      clear(fromKey);
    },

    clearByPrefix(prefix: Key): void {
      if (!prefix) return;
      const keys = new Set([...drafts.keys(), ...readTexts().keys()]);
      for (const key of keys) if (key.startsWith(prefix)) clear(key);
    },
  };
}

export const composerDraftStore = createComposerDraftStore(pageStorage);
