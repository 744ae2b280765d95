import { recordOf } from '../../shared/api/json_record';
import { finiteOrNull, isText } from '../../shared/api/json_value';
import { openWindows } from './open_windows';
import { pageEvents } from './page_events';
import { type ListedStorage, pageStorage } from './page_storage';
import { windowNews } from './window_news';
import { createWindowTexts } from './window_texts';
import { LOCAL_SPACE_ID } from './workspace_store';

const PREFIX = 'tessarin:composer_drafts:v1:';
const MAX_STORED_DRAFTS = 50;
const MAX_STORED_LENGTH = 65_536;

/** Whether it outlives the page. */
export const isStorable = (text: string): boolean => text !== '' && text.length <= MAX_STORED_LENGTH;

/** An unsent message. Its parts and attachments are the composer's own, and kept as they come. */
interface ComposerDraft {
  text: string;
  /** Grows with every change of any draft. */
  updatedAt: number;
  draftParts: readonly unknown[];
  draftAttachments: readonly unknown[];
  /** Another window's text, where the draft began as that and still holds all of it. */
  origin?: string;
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

const isFile = (part: unknown) => recordOf(part).type !== 'text';

/**
 * The texts one below the other, without mere beginnings and origins of others: several windows may have shown the same
 * draft.
 */
function joinTexts(drafts: readonly ComposerDraft[]): string {
  const isHeld = (text: string) =>
    drafts.some((other) => other.text !== text && (other.text.startsWith(text) || other.origin === text));
  const different = new Set(drafts.map(({ text }) => text));
  return [...different].filter((text) => !isHeld(text)).join('\n');
}

/** Whether one change of a text has left these words in it alone, and not only brought the same ones along. */
function isLeftAlone(words: string, before: string, text: string): boolean {
  const start = before.indexOf(words);
  return text.startsWith(before.slice(0, start + words.length)) || text.endsWith(before.slice(start));
}

/**
 * Drafts live in memory; the texts of the latest ones also outlive the page. Each window writes down only its own, and
 * finds them again when it is loaded anew. What a closed window has left goes to the composer that shows its beginning, or
 * nothing.
 */
export function createComposerDraftStore(
  storage: ListedStorage,
  events: EventTarget = pageEvents,
  news: Pick<typeof windowNews, 'tellSent' | 'onSent' | 'tellForgotten' | 'onForgotten'> = windowNews,
  windows = openWindows,
) {
  const texts = createWindowTexts(storage, PREFIX, windows);
  /** Null where the composer was emptied, whatever other windows hold. */
  const drafts = new Map<string, ComposerDraft | null>();
  /** Other windows' drafts that show here as well, each as its own origin. */
  const shown = new Map<string, ComposerDraft | null>();
  const listeners = new Set<(key?: string) => void>();
  let lastStamp = 0;

  const tellChange = (key?: string) => {
    for (const tell of [...listeners]) tell(key);
  };

  /** The stored drafts of all windows, the latest last. */
  const readTexts = (key?: string) =>
    texts
      .list((name) => key === undefined || name === key)
      .flatMap(({ value, ...place }) => {
        const { text, updatedAt, origin } = recordOf(value);
        const draft = { updatedAt: finiteOrNull(updatedAt) ?? 0, draftParts: [], draftAttachments: [] };
        if (typeof text !== 'string' || text === '') return [];
        return { ...place, draft: { text, ...draft, origin: isText(origin) ? origin : undefined } };
      })
      .sort((one, other) => one.draft.updatedAt - other.draft.updatedAt);

  function change(key: string, draft: ComposerDraft | null): void {
    drafts.set(key, draft);
    const isNew = storage.read(texts.keyOf(key)) === null;
    const { text = '', updatedAt, origin } = draft ?? {};
    // A text that is too long to store must not leave an older one behind, either.
    texts.keep(key, isStorable(text) ? { text, updatedAt, origin } : null);
    const own = isNew ? readTexts().filter(({ isOwn, isLeft }) => isOwn || isLeft) : [];
    for (const surplus of own.slice(0, -MAX_STORED_DRAFTS)) storage.remove(surplus.key);
  }

  /** This window's draft, also from before it was loaded anew; undefined where it never had one. */
  function findOwn(key: string): ComposerDraft | null | undefined {
    const own = readTexts(key).find(({ isOwn }) => isOwn);
    if (own && !drafts.has(key)) drafts.set(key, own.draft);
    return drafts.get(key);
  }

  /** A text that is continued here goes; what closed windows have made of it comes in its place. */
  function takeLeft(key: string): void {
    const { text = '', draftParts = [] } = findOwn(key) ?? {};
    if (draftParts.some(isFile)) return;
    const left = readTexts(key).filter(({ isLeft, draft }) => isLeft && draft.text.startsWith(text));
    const latest = left.at(-1)?.draft;
    if (latest) change(key, { ...latest, text: joinTexts(left.map(({ draft }) => draft)) });
    for (const { key: place } of left) storage.remove(place);
  }

  function find(key: string): ComposerDraft | null {
    takeLeft(key);
    const own = findOwn(key);
    if (own !== undefined) return own;
    // Another window's draft shows here as well, until this one changes it.
    const other = readTexts(key).at(-1)?.draft ?? null;
    shown.set(key, other && { ...other, origin: other.text });
    return other;
  }

  function get(key: Key): ComposerDraft | null {
    const draft = key ? find(key) : null;
    if (!draft) return null;
    return { ...draft, draftParts: [...draft.draftParts], draftAttachments: [...draft.draftAttachments] };
  }

  function clear(key: Key): void {
    if (key) change(key, null);
  }

  function set(key: Key, draft: ComposerDraftInput): void {
    if (!key) return;
    const { text, draftParts = [], draftAttachments = [] } = draft;
    const isEmpty = text === '' && draftParts.length === 0 && draftAttachments.length === 0;
    lastStamp = Math.max(Date.now(), lastStamp + 1);
    const copy = { draftParts: [...draftParts], draftAttachments: [...draftAttachments] };
    const before = drafts.has(key) ? drafts.get(key) : shown.get(key);
    const origin =
      before?.origin && isLeftAlone(before.origin, before.text, text) ? before.origin : undefined;
    change(key, isEmpty ? null : { text, ...copy, updatedAt: lastStamp, origin });
  }

  function forgetAll(): void {
    for (const { key } of texts.list()) storage.remove(key);
    drafts.clear();
    tellChange();
  }

  // Two windows that hold the same text must not both send it; what was written on or otherwise here stays whole.
  news.onSent(({ draftKey, text }) => {
    const draft = findOwn(draftKey);
    if (!draft?.text || !text.startsWith(draft.text)) return;
    set(draftKey, { ...draft, text: '', draftParts: draft.draftParts.filter(isFile) });
    tellChange(draftKey);
  });
  news.onForgotten(forgetAll);
  windows.onArrival(() => tellChange());
  events.addEventListener('storage', (event) => {
    const key = 'key' in event ? String(event.key) : '';
    // Its window has sent or deleted it, and it may still show here.
    if (key.startsWith(PREFIX) && 'newValue' in event && event.newValue === null)
      tellChange(key.slice(PREFIX.length).split('@')[0]);
  });

  return {
    get,
    set,
    clear,

    /** The user deletes all drafts, those that stand in a composer included, in every window. */
    forgetAll(): void {
      forgetAll();
      news.tellForgotten();
    },

    /** The drafts of this window. */
    listOwn: (): ComposerDraftInput[] => [...drafts.values()].flatMap((draft) => draft ?? []),

    /** A text has left the composer: nobody finds it any more, not even a window that has no page just now. */
    tellSent(key: string, text: string): void {
      for (const { key: place, draft } of readTexts(key))
        if (text.startsWith(draft.text)) storage.remove(place);
      news.tellSent({ draftKey: key, text });
    },

    /** For what shows a draft: something else than that may have changed it, or any draft. The answer ends that. */
    onChange(listener: (key?: string) => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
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
      for (const key of drafts.keys()) if (key.startsWith(prefix)) clear(key);
      for (const { key } of texts.list((name) => name.startsWith(prefix))) storage.remove(key);
    },
  };
}

export const composerDraftStore = createComposerDraftStore(pageStorage);
