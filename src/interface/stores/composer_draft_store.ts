import { type JsonRecord, parseRecord, recordOf, textOf } from '../../shared/api/json_record';
import { finiteOrNull } from '../../shared/api/json_value';
import { hasWindowFocus, onStoredElsewhere, onWindowFocus, pageEvents } from './page_events';
import { type PageStorage, pageStorage } from './page_storage';
import { windowNews } from './window_news';
import { LOCAL_SPACE_ID } from './workspace_store';

const STORAGE_KEY = 'tessarin:composer_drafts:v1';
const MAX_STORED_DRAFTS = 50;
const MAX_STORED_LENGTH = 65_536;
const SAVE_DELAY_MS = 500;

/**
 * What is kept beside the one place of a conversation, which all windows write to: the texts of pages that have gone, and
 * messages on their way, of which a page that is killed leaves nothing else.
 */
interface Kept {
  conversation: string;
  /** A message whose page has gone before it heard of it is `unheard`. */
  state: 'left' | 'sent' | 'unheard';
  /** Where a message was sent to, as far as that was known. */
  sessionId?: string;
}

interface StoredText extends Partial<Kept> {
  text: string;
  /** Grows with every change of any draft. */
  updatedAt: number;
}

/** What stands unsent in a composer. Parts and attachments are the composer's own and kept as they come. */
interface ComposerDraft extends StoredText {
  draftParts: readonly unknown[];
  draftAttachments: readonly unknown[];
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

/** Earlier versions have told in its name what is kept. */
const EARLIER_NAME = /^(.+):(left|sent):[\w-]{36}$/;

function readKept(name: string, record: JsonRecord): Partial<Kept> {
  const [, conversation, state] = EARLIER_NAME.exec(name) ?? [name, record.conversation, record.state];
  const isKept = state === 'left' || state === 'sent' || state === 'unheard';
  return isKept && typeof conversation === 'string'
    ? { conversation, state, sessionId: textOf(record, 'sessionId') }
    : {};
}

/**
 * Drafts live in memory; the texts of the latest ones also outlive the page. Those are written as a whole, so not with
 * each letter, and by `leave` when the page goes. All windows write there: what is sent or deleted in one of them takes
 * no other window's text along, be that open or closed.
 */
export function createComposerDraftStore(
  storage: PageStorage,
  events: EventTarget = pageEvents,
  news: Pick<typeof windowNews, 'tellSent' | 'onSent'> = windowNews,
) {
  type StoredTexts = Map<string, StoredText>;
  /** Null for a draft that is gone, though the storage may still have its text. */
  const drafts = new Map<string, ComposerDraft | null>();
  const unsavedKeys = new Set<string>();
  /** What was written in this window, and not read from another one's. */
  const ownKeys = new Set<string>();
  /** The stamps of the stored texts that this window has read or written. */
  const knownStamps = new Map<string, number>();
  const forgotten = new Set<(key?: string, hasRest?: boolean) => void>();
  const startedAt = Date.now();
  let delay: ReturnType<typeof setTimeout> | undefined;
  let lastStamp = 0;

  function readTexts(): StoredTexts {
    const texts: StoredTexts = new Map();
    for (const [key, value] of Object.entries(parseRecord(storage.read(STORAGE_KEY) ?? '') ?? {})) {
      const record = recordOf(value);
      const { text, updatedAt } = record;
      if (typeof text !== 'string') continue;
      texts.set(key, { text, updatedAt: finiteOrNull(updatedAt) ?? 0, ...readKept(key, record) });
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
      const draft = drafts.get(key);
      if (draft && draft.text.length <= MAX_STORED_LENGTH) {
        const { draftParts: _parts, draftAttachments: _attachments, ...stored } = draft;
        texts.set(key, stored);
        knownStamps.set(key, stored.updatedAt);
      } else if (texts.get(key)?.updatedAt === knownStamps.get(key)) {
        // A text that is too long to store must not leave an older one behind, either.
        texts.delete(key);
      }
    }
    unsavedKeys.clear();
    writeTexts(texts);
  }

  /** The page goes, and makes room for those that go on. */
  function leave(): void {
    for (const key of [...ownKeys]) {
      const draft = drafts.get(key);
      if (draft?.state === 'sent') {
        change(key, { ...draft, state: 'unheard' });
        continue;
      }
      if (draft) change(crypto.randomUUID(), { conversation: key, ...draft, state: 'left' });
      change(key, null);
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

  /** The user has deleted all drafts, those that stand in a composer included. */
  function forgetAll(): void {
    clearTimeout(delay);
    delay = undefined;
    for (const kept of [drafts, unsavedKeys, ownKeys, knownStamps]) kept.clear();
    for (const tell of [...forgotten]) tell();
  }

  // There is one place for each conversation, which another window may have taken and then emptied.
  onStoredElsewhere(events, STORAGE_KEY, () => {
    // Only that deletion leaves nothing at all.
    if (storage.read(STORAGE_KEY) === null) return forgetAll();
    const texts = readTexts();
    for (const key of ownKeys) if (!texts.has(key)) saveSoon(key);
    for (const [key, draft] of drafts) {
      // The window that wrote it has sent or deleted it.
      if (!draft || ownKeys.has(key) || texts.has(key)) continue;
      drafts.delete(key);
      for (const tell of [...forgotten]) tell(key);
    }
  });

  // Two windows that hold the same text must not both send it; what was written on or otherwise here stays whole.
  news.onSent(({ draftKey, text }) => {
    const draft = drafts.get(draftKey);
    if (!draft?.text || !text.startsWith(draft.text)) return;
    const files = draft.draftParts.filter((part) => recordOf(part).type !== 'text');
    set(draftKey, { text: '', draftParts: files, draftAttachments: draft.draftAttachments });
    for (const tell of [...forgotten]) tell(draftKey, true);
  });

  /**
   * Takes over what other pages have left of the conversation. Null, when that is nothing. A composer that has been open
   * has nothing to do with what another one holds by now.
   */
  function takeLeft(key: string, isOpen = false): ComposerDraft | null {
    const texts = readTexts();
    const left = [...texts]
      .filter(
        ([name, { conversation, state }]) => conversation === key && state === 'left' && !drafts.has(name),
      )
      .sort(([, one], [, other]) => one.updatedAt - other.updatedAt);
    for (const [name, { updatedAt }] of left) {
      knownStamps.set(name, updatedAt);
      change(name, null);
    }
    // Texts of a page that went properly are newer than what another window may have in the conversation's place.
    const isTaken = isOpen || drafts.has(key) || left.length > 0;
    const stored = isTaken ? undefined : texts.get(key);
    if (stored) {
      knownStamps.set(key, stored.updatedAt);
      drafts.set(key, { ...stored, draftParts: [], draftAttachments: [] });
    }
    if (left.length > 0) {
      // Windows that have shown the same draft have left it more than once, and one of them may have written on.
      const different = [...new Set(left.map(([, { text }]) => text))];
      const whole = different.filter(
        (text) => !different.some((other) => other !== text && other.includes(text)),
      );
      set(key, { text: whole.join('\n') });
      // At once: another window that opens now would take them for its own, too.
      save();
    }
    return drafts.get(key) ?? null;
  }

  function get(key: Key): ComposerDraft | null {
    if (!key) return null;
    const draft = drafts.get(key) ?? takeLeft(key);
    if (!draft) return null;
    return { ...draft, draftParts: [...draft.draftParts], draftAttachments: [...draft.draftAttachments] };
  }

  function clear(key: Key): void {
    if (!key) return;
    const stored = drafts.has(key) ? undefined : readTexts().get(key);
    if (stored) knownStamps.set(key, stored.updatedAt);
    if (stored || drafts.get(key)) change(key, null);
  }

  function set(
    key: Key,
    { text, draftParts = [], draftAttachments = [] }: ComposerDraftInput,
    kept?: Partial<Kept>,
  ): void {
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
      ...kept,
    });
  }

  return {
    get,
    set: (key: Key, draft: ComposerDraftInput) => set(key, draft),
    clear,
    save,
    leave,
    forgetAll,

    /** What is written here, on its way or not, with whether its text outlives the page. */
    listOwn: (): (Pick<ComposerDraft, 'text' | 'draftParts'> & { isTextKept: boolean })[] =>
      [...ownKeys].flatMap((key) => {
        const { text, draftParts } = drafts.get(key) ?? {};
        return text === undefined
          ? []
          : { text, draftParts: draftParts ?? [], isTextKept: text.length <= MAX_STORED_LENGTH };
      }),

    /** A text has left the composer: other windows let go of it. */
    tellSent: (key: string, text: string): void => news.tellSent({ draftKey: key, text }),

    /** For what is drawn of the drafts: one of them is gone, or a part of it, or all are. The answer ends that. */
    onForgotten(listener: (key?: string, hasRest?: boolean) => void): () => void {
      forgotten.add(listener);
      return () => forgotten.delete(listener);
    },

    /** For a composer that stands empty while other windows close. */
    takeLeft: (key: string) => takeLeft(key, true),

    /** Tells when the user has come to this window, perhaps from one that was closed in the middle of a message. */
    onReturn(listener: () => void): () => void {
      const stopFocus = onWindowFocus(listener);
      // The other one's last words may arrive after its user.
      const stopTexts = onStoredElsewhere(events, STORAGE_KEY, () => hasWindowFocus() && listener());
      return () => {
        stopFocus();
        stopTexts();
      };
    },

    /** Keeps a message for the next page until the answered function is called, beside what stands in the composer. */
    keepSent(key: string, draft: ComposerDraftInput, sessionId = ''): () => void {
      const name = crypto.randomUUID();
      set(name, draft, { conversation: key, state: 'sent', sessionId });
      return () => clear(name);
    },

    /** The messages of pages that are gone, or may be, and of which nobody has heard whether they have arrived. */
    listUnheard: (key: string): { name: string; text: string; sessionId: string; sentAtUnixMs: number }[] =>
      [...readTexts()].flatMap(([name, { conversation, state, updatedAt, text, sessionId = '' }]) => {
        const isGone = state === 'unheard' || (state === 'sent' && updatedAt < startedAt);
        return conversation === key && isGone && !drafts.has(name)
          ? { name, text, sessionId, sentAtUnixMs: updatedAt }
          : [];
      }),

    /** Answers whether it was still there: its own page may be alive, and another one may have been quicker. */
    takeUnheard(name: string): boolean {
      const stored = readTexts().get(name);
      if (!stored) return false;
      knownStamps.set(name, stored.updatedAt);
      change(name, null);
      save();
      return true;
    },

    /** Moves a draft to a key that has none, as when a new conversation gets its real id. */
    promote(fromKey: Key, toKey: Key): void {
      const draft = get(fromKey);
      if (!draft || !toKey || fromKey === toKey || get(toKey)) return;
      set(toKey, draft);
      clear(fromKey);
    },

    clearByPrefix(prefix: Key): void {
      if (!prefix) return;
      for (const [key, draft] of [...readTexts(), ...drafts]) {
        if ((draft?.conversation ?? key).startsWith(prefix)) clear(key);
      }
    },
  };
}

export const composerDraftStore = createComposerDraftStore(pageStorage);
