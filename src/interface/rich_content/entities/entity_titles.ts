/*
 * Works out how a reference to an entity is shown: its title, its subtitle and the kind of icon.
 * Screens pass what they know to `registerEntityTitles`, which files it in one shared registry
 * under kind and id. `describeEntityRef` reads that registry once and falls back to wording made
 * from the kind and the id or path. `useEntityRefDisplay` gives components the same result and
 * subscribes them to the one key they show.
 */
import { useStore } from '@nanostores/react';
import { map } from 'nanostores';
import { basenameOfPath } from '../../resources/media_types';
import { inLocale } from '../../texts/bilingual_text';
import type { EntityKind, EntityRef } from './entity_ref';

interface EntityTitle {
  title: string;
  subtitle?: string;
  avatar?: string;
  spaceId?: string;
}

export type EntityIconKind =
  | 'markdown'
  | 'pdf'
  | 'image'
  | 'video'
  | 'audio'
  | 'code'
  | 'file'
  | 'execution-task'
  | 'agent'
  | 'team'
  | 'task';

export interface EntityRefDisplay extends EntityTitle {
  subtitle: string;
  iconKind: EntityIconKind;
}

const names = (text: string): ReadonlySet<string> => new Set(text.split(' '));

const FILE_ICONS: readonly (readonly [EntityIconKind, ReadonlySet<string>])[] = [
  ['markdown', names('md markdown')],
  ['pdf', names('pdf')],
  ['image', names('png jpg jpeg webp gif svg bmp ico avif')],
  ['video', names('mp4 webm mov m4v')],
  ['audio', names('mp3 wav ogg m4a flac aac')],
  [
    'code',
    names(
      `ts tsx js jsx mjs cjs svelte astro json css scss less html htm py rs go cs sh bash zsh yaml yml xml sql toml vue java kt swift rb php c h cpp hpp`,
    ),
  ],
];

/**
 * The NUL character parts kind from id, so two different pairs can't run together into the same
 * key.
 */
const titleKey = ({ kind, id }: Pick<EntityRef, 'kind' | 'id'>) => `${kind}\0${id}`;

/** The titles of the things that messages name, as far as the screens know them. The list only grows. */
const entityTitleRegistry = map<Record<string, EntityTitle>>({});

export type EntityTitleEntry = { kind: EntityKind; id: string } & EntityTitle;

/**
 * Works on a copy and sets it once at the end, so a batch of entries reaches listeners as one
 * change. An entry replaces the earlier one for the same key as a whole: a subtitle that the new
 * entry lacks is gone, not carried over. Entries whose id or title is blank are skipped.
 */
export function registerEntityTitles(entries: readonly EntityTitleEntry[]): void {
  const titles = { ...entityTitleRegistry.get() };
  for (const { kind, ...entry } of entries) {
    const [id, title] = [entry.id.trim(), entry.title.trim()];
    if (id === '' || title === '') continue;
    const known: EntityTitle = { title };
    for (const field of ['subtitle', 'avatar', 'spaceId'] as const) {
      const text = entry[field]?.trim();
      if (text) known[field] = text;
    }
    titles[titleKey({ kind, id })] = known;
  }
  entityTitleRegistry.set(titles);
}

function fallbackTitle(kind: EntityKind, id: string): string {
  switch (kind) {
    case 'agent':
      return inLocale({ zh: '项目组成员', en: 'Project group member' });
    case 'task':
      return inLocale({ zh: '项目任务', en: 'Project task' });
    case 'team':
      return inLocale({ zh: '当前项目组', en: 'Current project group' });
    case 'attachment':
      return basenameOfPath(id) || inLocale({ zh: '附件', en: 'Attachment' });
    case 'file':
      return basenameOfPath(id);
    case 'execution-task': {
      if (id.startsWith('task-')) return id;
      // An id of more than 18 characters keeps its first 10 and last 4: `abcdefghijklmnopqrst`
      // becomes `abcdefghij…qrst`.
      const shortId = id.length > 18 ? `${id.slice(0, 10)}…${id.slice(-4)}` : id;
      return inLocale({ zh: `执行任务 ${shortId}`, en: `Execution ${shortId}` });
    }
  }
}

function fileIconKind(path: string): EntityIconKind {
  // Takes what follows the last dot, in lower case, so `Notes.MD` gives `md`. A name without a dot
  // gives an empty string, which is in none of the sets and ends as `file`.
  const extension = /\.([^.]*)$/.exec(basenameOfPath(path).toLowerCase())?.[1] ?? '';
  return FILE_ICONS.find(([, extensions]) => extensions.has(extension))?.[0] ?? 'file';
}

/** How a reference shows: under its own label, else under the title that a screen has registered. */
export function describeEntityRef(ref: Pick<EntityRef, 'kind' | 'id' | 'label' | 'path'>): EntityRefDisplay {
  const { kind } = ref;
  const id = ref.id.trim();
  const isStored = kind === 'file' || kind === 'attachment';
  // A stored file may come without a path; its id then serves as one.
  const path = ref.path?.trim() || (isStored ? id : '');
  const known = entityTitleRegistry.get()[titleKey({ kind, id })];
  return {
    ...known,
    title: ref.label?.trim() || known?.title || fallbackTitle(kind, path || id),
    subtitle: known?.subtitle || path || id,
    iconKind: isStored ? fileIconKind(path) : kind,
  };
}

/** For components: `describeEntityRef`, drawn anew when titles are registered. */
export function useEntityRefDisplay(ref: EntityRef | null): EntityRefDisplay | null {
  useStore(entityTitleRegistry, { keys: ref ? [titleKey(ref)] : [] });
  return ref && describeEntityRef(ref);
}
