import { decodePercent } from '../../../shared/addresses';

const ENTITY_KINDS = ['agent', 'task', 'team', 'execution-task', 'file', 'attachment'] as const;
export type EntityKind = (typeof ENTITY_KINDS)[number];

/** Something the system manages that a message names. */
export interface EntityRef {
  kind: EntityKind;
  id: string;
  /** The address of a link to it. */
  href: string;
  label?: string;
  /** A file's project path or an attachment's id. */
  path?: string;
}

/** The words before the colon of a wiki link. */
const KIND_WORDS = new Map<string, EntityKind>([
  ['agent', 'agent'],
  ['task', 'execution-task'],
  ['exec', 'execution-task'],
  ['run', 'task'],
  ['plan', 'task'],
  ['team', 'team'],
  ['project', 'team'],
  ['file', 'file'],
  ['doc', 'file'],
  ['path', 'file'],
  ['attachment', 'attachment'],
]);

/** Ids that tell by themselves what they name. */
const ID_PREFIXES: readonly (readonly [string, EntityKind])[] = [
  ['agt_', 'agent'],
  ['task-', 'execution-task'],
  ['run_', 'task'],
  ['team_', 'team'],
];

const HREF_SCHEMES: Record<EntityKind, string> = {
  agent: 'agent',
  task: 'plan',
  team: 'team',
  'execution-task': 'task',
  file: 'file',
  attachment: 'attachment',
};

const FILE_NAME =
  /^[\w./-]+\.(?:md|markdown|pdf|txt|json|yml|yaml|toml|rs|ts|tsx|js|jsx|mjs|cjs|svelte|py|go|cs|sh|htm|html|css|png|jpg|jpeg|webp|gif|svg|mp4|webm|mov|mp3|wav|ogg|flac)$/i;

const isStored = (kind: EntityKind) => kind === 'file' || kind === 'attachment';

function makeEntityRef(kind: EntityKind, rawId: string, rawLabel = ''): EntityRef | null {
  const text = decodePercent(rawId.trim()).trim();
  const value = text.replace(/^(?:file|attachment|agent|plan|team|task|exec):\/\//i, '');
  if (value === '' || /[\r\n]/.test(value)) return null;
  const label = rawLabel.trim();
  // A task stands behind its plan.
  const taskId = kind === 'task' ? value.replace(/^[^#]*#?/, '').trim() : '';
  return {
    kind,
    id: taskId || value,
    href: `${HREF_SCHEMES[kind]}://${value}`,
    ...(label && { label }),
    ...(isStored(kind) && { path: value }),
  };
}

/** The thing that a wiki link names between its double brackets, or null when it names nothing. */
export function parseWikiLinkRef(inner: string): EntityRef | null {
  const text = inner.trim();
  if (/[\r\n]|\]\]/.test(text)) return null;
  const [, reference = '', label] = /^([^|]*)(?:\|(.*))?$/.exec(text) ?? [];
  const target = reference.trim();

  const [, word, rest = ''] = /^([a-z][a-z\d-]{0,31}):(.*)$/i.exec(target) ?? [];
  if (word) {
    const kind = KIND_WORDS.get(word.toLowerCase());
    return kind ? makeEntityRef(kind, rest, label) : null;
  }
  const known = ID_PREFIXES.find(([prefix]) => target.startsWith(prefix) && target.length > prefix.length);
  if (known && /^[\w-]+$/.test(target)) return makeEntityRef(known[1], target, label);
  return FILE_NAME.test(target) ? makeEntityRef('file', target, label) : null;
}

/** The parts of an address that matter, by the kind that it names. */
const HREF_FORMS: readonly (readonly [RegExp, EntityKind])[] = [
  [/^agent:\/\/([^/?#]+)\/?(?:[?#].*)?$/i, 'agent'],
  [/^plan:\/\/([^/?#]+)\/?(?:#([^?]*))?$/i, 'task'],
  [/^team:\/\/([^/?#]+)\/?(?:[?#].*)?$/i, 'team'],
  [/^(?:task|exec):\/\/([^/?#]+)\/?(?:[?#].*)?$/i, 'execution-task'],
];

/** The entity that a link's address names; files, attachments and web pages are none. */
export function parseEntityHref(href?: string): EntityRef | null {
  const address = href?.trim() ?? '';
  for (const [form, kind] of HREF_FORMS) {
    const [, owner, task = ''] = form.exec(address) ?? [];
    if (owner === undefined) continue;
    const id = decodePercent(task).trim() || decodePercent(owner).trim();
    return id ? { kind, id, href: address } : null;
  }

  const [, word, place = '', rest = ''] =
    /^tessarin-ref:\/\/([^/]+)\/([^#]+)(?:#([^?]*))?$/i.exec(address) ?? [];
  const kind = ENTITY_KINDS.find((known) => known === word?.toLowerCase());
  const owner = decodePercent(place).trim();
  const fragment = decodePercent(rest).trim();
  if (!kind || owner === '') return null;
  const id = kind === 'task' && fragment ? fragment : [owner, fragment].filter(Boolean).join('#');
  return { kind, id, href: address, ...(isStored(kind) && { path: id }) };
}
