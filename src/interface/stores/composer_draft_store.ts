import { parseRecord, recordOf, textOf } from '../../shared/api/json_record';
import { finiteOrNull } from '../../shared/api/json_value';
import { hasWindowFocus, onWindowFocus, pageEvents } from './page_events';
import { type ListedStorage, pageStorage } from './page_storage';
import type { StoredKey } from './stored_values';
import { windowNews } from './window_news';
import { createWindowTexts, openWindows } from './window_texts';
import { LOCAL_SPACE_ID } from './workspace_store';

const STORAGE_KEY = 'tessarin:composer_drafts:v1';
const MAX_STORED_DRAFTS = 50;
const MAX_STORED_LENGTH = 65_536;

/** What stands unsent in a composer. Parts and attachments are the composer's own and kept as they come. */
interface ComposerDraft {
  text: string;
  /** Grows with every change of any draft. */
  updatedAt: number;
  draftParts: readonly unknown[];
  draftAttachments: readonly unknown[];
  /** A message on its way, of which a page that is gone leaves nothing else. */
  state?: 'sent';
  conversation?: string;
  sessionId?: string;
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

/**
 * Drafts live in memory; the texts of the latest ones also outlive the page. Each window writes down only its own, and
 * finds them again when it is loaded anew. What a closed window has left is taken over where the composer is empty.
 */
export function createComposerDraftStore(
  storage: ListedStorage,
  events: EventTarget = pageEvents,
  news: Pick<typeof windowNews, 'tellSent' | 'onSent'> = windowNews,
  windows = openWindows,
) {
  const texts = createWindowTexts(storage, `${STORAGE_KEY}:`, windows);
  /** Null for a draft that is gone here, whatever other windows hold. */
  const drafts = new Map<string, ComposerDraft | null>();
  /** Where the texts stand that are shown here, and that another window holds. */
  const borrowed = new Map<string, StoredKey>();
  /** The texts that were found and not typed here. */
  const found = new Map<string, string>();
  const forgotten = new Set<(key?: string, hasRest?: boolean) => void>();
  let lastStamp = 0;

  /** What the windows have written down, the latest last. */
  function readTexts() {
    // Earlier versions have kept all texts in one record, and would take its absence for the user's wish.
    const earlier = Object.entries(parseRecord(storage.read(STORAGE_KEY) ?? '') ?? {});
    for (const [name, text] of earlier) storage.write(`${STORAGE_KEY}:${name}`, JSON.stringify(text));
    if (earlier.length > 0) storage.write(STORAGE_KEY, '{}');
    const written = texts.list().flatMap(({ value, ...place }) => {
      const record = recordOf(value);
      const { text, updatedAt } = record;
      if (typeof text !== 'string' || text === '') return [];
      const [, conversation = textOf(record, 'conversation') || place.name, state = record.state] =
        EARLIER_NAME.exec(place.name) ?? [];
      const isSent = state === 'sent' || state === 'unheard';
      const sessionId = textOf(record, 'sessionId');
      return { ...place, text, updatedAt: finiteOrNull(updatedAt) ?? 0, conversation, isSent, sessionId };
    });
    return written.sort((one, other) => one.updatedAt - other.updatedAt);
  }

  /** What no open window holds of the conversation: it is from one that is gone, or from the page before this one. */
  const readLeft = (key: string, isSent = false) =>
    readTexts().filter(
      (text) =>
        text.conversation === key &&
        text.isSent === isSent &&
        (text.isLeft || (text.isOwn && !drafts.has(text.name))),
    );

  function change(name: string, draft: ComposerDraft | null): void {
    drafts.set(name, draft);
    borrowed.delete(name);
    const isNew = storage.read(texts.keyOf(name)) === null;
    const { draftParts: _parts, draftAttachments: _attachments, ...stored } = draft ?? { text: '' };
    // A text that is too long to store must not leave an older one behind, either.
    texts.keep(name, stored.text && stored.text.length <= MAX_STORED_LENGTH ? stored : null);
    const own = isNew ? readTexts().filter(({ isOwn, isLeft }) => isOwn || isLeft) : [];
    for (const { key } of own.slice(0, -MAX_STORED_DRAFTS)) storage.remove(key);
  }

  /** The user has deleted all drafts, those that stand in a composer included. */
  function forgetAll(): void {
    drafts.clear();
    borrowed.clear();
    for (const tell of [...forgotten]) tell();
  }

  events.addEventListener('storage', (event) => {
    for (const name of [...drafts.keys(), ...borrowed.keys()]) {
      const key = borrowed.get(name) ?? texts.keyOf(name);
      // Nobody else writes there: the user has deleted the text, or its window has sent it.
      if (!('key' in event) || event.key !== key || storage.read(key) !== null) continue;
      drafts.delete(name);
      borrowed.delete(name);
      for (const tell of [...forgotten]) tell(name);
    }
  });

  /** Nobody finds it any more. */
  function removeSent(key: string, text: string): void {
    for (const left of readLeft(key)) if (text.startsWith(left.text)) storage.remove(left.key);
  }

  // Two windows that hold the same text must not both send it; what was written on or otherwise here stays whole.
  news.onSent(({ draftKey, text }) => {
    removeSent(draftKey, text);
    const draft = drafts.get(draftKey);
    if (!draft?.text || !text.startsWith(draft.text)) return;
    const files = draft.draftParts.filter((part) => recordOf(part).type !== 'text');
    set(draftKey, { text: '', draftParts: files, draftAttachments: draft.draftAttachments });
    for (const tell of [...forgotten]) tell(draftKey, true);
  });

  /** Where nobody has written yet: the window's own words, or what a closed one has made of them; else all that is left. */
  function takeLeft(key: string): ComposerDraft | null {
    const here = drafts.get(key);
    const hasFiles = here?.draftParts.some((part) => recordOf(part).type !== 'text');
    if (here && (hasFiles || here.text !== found.get(key))) return null;
    const left = readLeft(key);
    const own = here?.text ?? left.find(({ isOwn }) => isOwn)?.text ?? '';
    const taken = left.filter(({ text }) => text.startsWith(own));
    const updatedAt = taken.at(-1)?.updatedAt;
    if (updatedAt === undefined) return null;
    // Windows that have shown the same draft have left it more than once, and one of them may have written on.
    const different = [...new Set(taken.map(({ text }) => text))];
    const whole = different.filter(
      (text) => !different.some((other) => other !== text && other.includes(text)),
    );
    found.set(key, whole.join('\n'));
    change(key, { text: whole.join('\n'), updatedAt, draftParts: [], draftAttachments: [] });
    for (const { key: place, isOwn } of taken) if (!isOwn) storage.remove(place);
    return drafts.get(key) ?? null;
  }

  /** What another window holds shows here as well, until one of them changes or sends it. */
  function borrow(key: string): ComposerDraft | null {
    if (drafts.has(key)) return null;
    const latest = readTexts().findLast(({ conversation, isSent }) => conversation === key && !isSent);
    if (!latest) return null;
    borrowed.set(key, latest.key);
    return { text: latest.text, updatedAt: latest.updatedAt, draftParts: [], draftAttachments: [] };
  }

  function get(key: Key): ComposerDraft | null {
    if (!key) return null;
    const draft = drafts.get(key) ?? takeLeft(key) ?? borrow(key);
    if (!draft) return null;
    return { ...draft, draftParts: [...draft.draftParts], draftAttachments: [...draft.draftAttachments] };
  }

  function clear(key: Key): void {
    if (key) change(key, null);
  }

  function set(key: Key, draft: ComposerDraftInput, sent?: Partial<ComposerDraft>): void {
    if (!key) return;
    const { text, draftParts = [], draftAttachments = [] } = draft;
    const isEmpty = text === '' && draftParts.length === 0 && draftAttachments.length === 0;
    lastStamp = Math.max(Date.now(), lastStamp + 1);
    const copy = { draftParts: [...draftParts], draftAttachments: [...draftAttachments] };
    change(key, isEmpty ? null : { text, ...copy, updatedAt: lastStamp, ...sent });
  }

  return {
    get,
    set: (key: Key, draft: ComposerDraftInput) => set(key, draft),
    clear,
    forgetAll,

    /** What is written here, on its way or not, with whether its text outlives the page. */
    listOwn: () =>
      [...drafts.values()].flatMap((draft) =>
        draft ? { ...draft, isTextKept: draft.text.length <= MAX_STORED_LENGTH } : [],
      ),

    /** A text has left the composer: other windows let go of it. */
    tellSent(key: string, text: string): void {
      removeSent(key, text);
      news.tellSent({ draftKey: key, text });
    },

    /** For what is drawn of the drafts: one of them is gone, or a part of it, or all are. The answer ends that. */
    onForgotten(listener: (key?: string, hasRest?: boolean) => void): () => void {
      forgotten.add(listener);
      return () => forgotten.delete(listener);
    },

    /** For a composer that is open while other windows close. */
    takeLeft,

    /** Tells when the user has come to this window, perhaps from one that was closed in the middle of a message. */
    onReturn(listener: () => void): () => void {
      // The other one may end after its user has left it.
      const stops = [onWindowFocus(listener), windows.onGone(() => hasWindowFocus() && listener())];
      return () => {
        for (const stop of stops) stop();
      };
    },

    /** Keeps a message for the next page until the answered function is called, beside what stands in the composer. */
    keepSent(key: string, draft: ComposerDraftInput, sessionId = ''): () => void {
      const name = crypto.randomUUID();
      set(name, draft, { conversation: key, state: 'sent', sessionId });
      return () => clear(name);
    },

    /** The messages of pages that are gone, and of which nobody has heard whether they have arrived. */
    listUnheard: (key: string) =>
      readLeft(key, true).map(({ key: name, text, sessionId, updatedAt }) => {
        return { name, text, sessionId, sentAtUnixMs: updatedAt };
      }),

    /** Answers whether it was still there: another window may have been quicker. */
    takeUnheard(name: StoredKey): boolean {
      const isThere = storage.read(name) !== null;
      storage.remove(name);
      return isThere;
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
      for (const [name, draft] of drafts) if ((draft?.conversation ?? name).startsWith(prefix)) clear(name);
      for (const { key, conversation } of readTexts())
        if (conversation.startsWith(prefix)) storage.remove(key);
    },
  };
}

export const composerDraftStore = createComposerDraftStore(pageStorage);
