import { parseRecord, recordOf } from '../../shared/api/json_record';
import { finiteOrNull } from '../../shared/api/json_value';
import { type PageStorage, pageStorage } from './page_storage';
import { LOCAL_SPACE_ID } from './workspace_store';

const STORAGE_KEY = 'tessarin:composer_drafts:v1';
const MAX_STORED_DRAFTS = 50;
const MAX_STORED_LENGTH = 65_536;
const SAVE_PAUSE_MS = 500;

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
 * Drafts live in memory; the texts of the latest ones also outlive the page. Those are written as a whole, so only when
 * the user pauses, and by `save` when the page goes.
 */
export function createComposerDraftStore(storage: PageStorage) {
  type StoredTexts = Map<string, Pick<ComposerDraft, 'text' | 'updatedAt'>>;
  /** Null for a draft that is gone, though the storage may still have its text. */
  const drafts = new Map<string, ComposerDraft | null>();
  const unsavedKeys = new Set<string>();
  let pause: ReturnType<typeof setTimeout> | undefined;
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
    clearTimeout(pause);
    if (unsavedKeys.size === 0) return;
    // Other windows write there, too.
    const texts = readTexts();
    for (const key of unsavedKeys) {
      const { text, updatedAt } = drafts.get(key) ?? {};
      // A text that is too long to store must not leave an older one behind.
      if (text === undefined || updatedAt === undefined || text.length > MAX_STORED_LENGTH) texts.delete(key);
      else texts.set(key, { text, updatedAt });
    }
    unsavedKeys.clear();
    writeTexts(texts);
  }

  function change(key: string, draft: ComposerDraft | null): void {
    drafts.set(key, draft);
    unsavedKeys.add(key);
    clearTimeout(pause);
    pause = setTimeout(save, SAVE_PAUSE_MS);
  }

  function get(key: Key): ComposerDraft | null {
    if (!key) return null;
    let draft = drafts.get(key);
    if (draft === undefined) {
      const stored = readTexts().get(key);
      draft = stored ? { ...stored, draftParts: [], draftAttachments: [] } : null;
      if (draft) drafts.set(key, draft);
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
