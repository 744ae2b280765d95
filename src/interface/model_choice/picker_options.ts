import { foldText } from '../../shared/folded_text';
import { DEFAULT_REASONING_EFFORTS, type ModelRecord } from './model_options';
import { classifyModelCategory, type ModelFamily } from './provider_brands';

/** Test ids of a row's parts, for screens that had lists of their own before. */
interface PickerTestIds {
  item?: string;
  defaultPrimary?: string;
  context?: string;
  vision?: string;
  tools?: string;
  thinking?: string;
  speedTier?: string;
  attachments?: string;
}

/** One row of the model picker. */
export interface ModelPickerOption extends ModelRecord {
  id: string;
  provider?: string;
  protocol?: string;
  /** Searched, but not shown. */
  hint?: string;
  disabled?: boolean;
  contextWindow?: number;
  maxContextTokens?: number;
  compatibilityTestIds?: PickerTestIds;
}

/** A part of the list that the sidebar offers: everything, one provider, or one family of models. */
export type SidebarEntry = { key: string } & (
  | { kind: 'all' }
  | { kind: 'provider'; provider: string }
  | { kind: 'family'; family: ModelFamily }
);

const FAMILIES: readonly ModelFamily[] = [
  'openai',
  'anthropic',
  'google',
  'xai',
  'deepseek',
  'minimax',
  'group',
  'other',
];

export function uniqueOptions(options: readonly ModelPickerOption[]): ModelPickerOption[] {
  const unique = new Map<string, ModelPickerOption>();
  for (const option of options) if (option.id && !unique.has(option.id)) unique.set(option.id, option);
  return [...unique.values()];
}

export function listSidebarEntries(options: readonly ModelPickerOption[]): SidebarEntry[] {
  const all: SidebarEntry = { key: 'all', kind: 'all' };
  const providers = new Set(options.map(({ provider }) => provider?.trim() ?? '').filter(Boolean));
  if (providers.size > 0) {
    return [
      all,
      ...[...providers].map((provider) => ({ key: provider, kind: 'provider' as const, provider })),
    ];
  }
  const families = new Set(options.map(classifyModelCategory));
  return [
    all,
    ...FAMILIES.filter((family) => families.has(family)).map((family) => ({
      key: family,
      kind: 'family' as const,
      family,
    })),
  ];
}

function isIn(option: ModelPickerOption, entry: SidebarEntry): boolean {
  if (entry.kind === 'all') return true;
  return entry.kind === 'provider'
    ? option.provider?.trim() === entry.provider
    : classifyModelCategory(option) === entry.family;
}

const searchTextOf = ({ displayName, label, id, provider, category, protocol, hint }: ModelPickerOption) =>
  foldText([displayName, label, id, provider, category, protocol, hint].map((text) => text ?? '').join(' '));

interface PickerFilter {
  entry: SidebarEntry;
  search: string;
  /** Only these ids, when given. */
  selected?: readonly string[];
}

export function filterOptions(
  options: readonly ModelPickerOption[],
  { entry, search, selected }: PickerFilter,
): ModelPickerOption[] {
  const wanted = foldText(search.trim());
  return options.filter(
    (option) =>
      isIn(option, entry) &&
      (wanted === '' || searchTextOf(option).includes(wanted)) &&
      (!selected || selected.includes(option.id)),
  );
}

export function toggleOption(
  options: readonly ModelPickerOption[],
  value: readonly string[],
  { id }: ModelPickerOption,
  isMultiple: boolean,
): string[] {
  const isSelected = value.includes(id);
  if (!isMultiple) return isSelected ? [] : [id];
  const changed = new Set(isSelected ? value.filter((other) => other !== id) : [...value, id]);
  return options.filter((option) => !option.disabled && changed.has(option.id)).map((option) => option.id);
}

/** Adds what is shown to the selection when only a part of the list is, else selects exactly that. */
export function selectShown(
  shown: readonly ModelPickerOption[],
  value: readonly string[],
  isFiltered: boolean,
): string[] {
  const ids = shown.filter(({ disabled }) => !disabled).map(({ id }) => id);
  return isFiltered ? [...new Set([...value, ...ids])] : ids;
}

export const deselectShown = (shown: readonly ModelPickerOption[], value: readonly string[]): string[] =>
  value.filter((id) => !shown.some((option) => option.id === id));

/** The levels of thinking to choose from; an option that tells nothing gets the usual ones. */
export function listEffortLevels(option: Partial<ModelPickerOption> = {}): readonly string[] {
  const { supportedReasoningEfforts: declared, reasoning } = option;
  if (declared !== undefined) return declared ?? [];
  return reasoning === false ? [] : DEFAULT_REASONING_EFFORTS;
}
