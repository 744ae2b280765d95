/*
 * Sorts the entries of the capability lists under tabs and names those tabs. The id type is
 * derived from CAPABILITY_CATEGORIES, so a rule can't name a tab that isn't there. RULES is tried
 * from top to bottom, and its order decides for entries that meet several rules; what meets none
 * goes to the tools tab. No rule leads to the search tab.
 */
import type { CapabilityItem } from '../providers/capability_item';
import { isSquadCapability } from '../providers/capability_refs';
import { type BilingualText, inLocale } from '../texts/bilingual_text';
import type { FormatMessage } from '../texts/message_formatter';
import type { MessageKey } from '../texts/message_keys';

/** The tabs of the page, in their order. */
export const CAPABILITY_CATEGORIES = [
  { id: 'providers', label: 'capabilities.categories.providers' },
  { id: 'models', label: 'capabilities.categories.models' },
  { id: 'search', label: 'settings.space.categoryTabSearch' },
  { id: 'experts', label: { zh: '专家', en: 'Experts' } },
  { id: 'skills', label: 'capabilities.categories.skills' },
  { id: 'genui', label: { zh: 'GenUI', en: 'GenUI' } },
  { id: 'mcp', label: 'capabilities.categories.mcp' },
  { id: 'connections', label: 'capabilities.categories.connections' },
  { id: 'events', label: 'capabilities.categories.events' },
  { id: 'tools', label: 'capabilities.categories.tools' },
] as const satisfies readonly { id: string; label: MessageKey | BilingualText }[];

type CapabilityCategory = (typeof CAPABILITY_CATEGORIES)[number];
export type CapabilityCategoryId = CapabilityCategory['id'];

/** The one that the address names, else the first. */
export const findCategory = (id?: string): CapabilityCategory =>
  CAPABILITY_CATEGORIES.find((category) => category.id === id) ?? CAPABILITY_CATEGORIES[0];

/**
 * A string label is a message key that needs the formatter; an object carries its own texts, from
 * which inLocale picks.
 */
export const nameCategory = ({ label }: CapabilityCategory, formatMessage: FormatMessage): string =>
  typeof label === 'string' ? formatMessage(label) : inLocale(label);

type Sorted = Pick<CapabilityItem, 'id' | 'category' | 'key' | 'title' | 'accountGroupKey'>;
type Rule = readonly [category: CapabilityCategoryId | null, isMet: (item: Sorted) => boolean];

/**
 * One sign is enough: the category, the start of the id or the start of the key. An empty idStart
 * must be skipped, since any string starts with '' and the rule would take every entry that
 * reaches it.
 */
const isKind =
  (category: string, idStart: string, ...keyStarts: string[]) =>
  (item: Sorted) =>
    item.category === category ||
    (idStart !== '' && item.id.startsWith(idStart)) ||
    keyStarts.some((start) => item.key.startsWith(start));

/**
 * These keys also meet the events rule through 'events.', but the connections rule stands before
 * it, so 'events.cron_scheduler' ends up under connections.
 */
const SENTINELS = ['events.fs_sentinel', 'events.code_quality_sentinel', 'events.cron_scheduler'];

/** The first rule that is met tells where an entry belongs; older entries are known by their ids and keys alone. */
const RULES: readonly Rule[] = [
  [null, (item) => isKind('workflows', 'wfl-', 'workflows.')(item) || isSquadCapability(item)],
  [
    'providers',
    (item) =>
      isKind('providers', 'app-model-')(item) ||
      item.accountGroupKey === 'model_providers' ||
      item.key.includes('model_provider'),
  ],
  ['models', isKind('models', 'mdl-', 'models.', 'model.')],
  ['experts', isKind('experts', '')],
  ['genui', isKind('genui', 'genui-', 'genui.')],
  ['skills', isKind('skills', 'skl-', 'skills.')],
  [
    'mcp',
    (item) =>
      isKind('mcp', 'mcp-')(item) || item.key.includes('mcp') || item.title.toLowerCase().includes('mcp'),
  ],
  [
    'connections',
    (item) =>
      isKind('connections', '', 'connections.')(item) ||
      item.accountGroupKey === 'im_channels' ||
      /im_channels|webhook|mail/.test(item.key) ||
      SENTINELS.includes(item.key),
  ],
  ['events', isKind('events', 'evt-', 'events.')],
];

/** The tab that shows an entry; some have none. */
export function classifyCapabilityItem(item: Sorted): CapabilityCategoryId | null {
  const rule = RULES.find(([, isMet]) => isMet(item));
  // The test is on the rule, not on its category: a met rule with null means no tab, and rule?.[0]
  // ?? 'tools' would turn that into tools.
  return rule ? rule[0] : 'tools';
}
