/*
 * Draws a searchable list of models and reports each change of the selection to the parent, which
 * owns it. Options are first made unique, then narrowed by sidebar entry, search text and the
 * filter for selected ones; that narrowed list feeds the rows, the counts and the bulk buttons
 * alike. Changes of the selection pass through one function that does nothing while the picker is
 * disabled. The thinking level is different: the picker holds its own copy, which follows the
 * parent's value only when that value changes.
 */
import { Check, Search, Sparkles, Zap } from 'lucide-react';
import { type DragEvent, type KeyboardEvent, type ReactNode, useMemo, useState } from 'react';
import { Badge } from '../design/badge';
import { Button } from '../design/button';
import { Checkbox } from '../design/checkbox';
import { Input } from '../design/input';
import { mergeClasses } from '../design/merge_classes';
import { Tooltip, TooltipContent, TooltipTrigger } from '../design/tooltip';
import { formatContextSize } from '../texts/formats';
import { useMessages } from '../texts/message_formatter';
import type { MessageKey } from '../texts/message_keys';
import { useGrowingList } from './growing_list';
import { ModelLabel } from './model_label';
import {
  DEFAULT_REASONING_EFFORT,
  getServiceTiers,
  getSupportedReasoningEfforts,
  supportsReasoning,
} from './model_options';
import { type ModelTexts, nameModelFamily, useModelTexts } from './model_texts';
import {
  deselectShown,
  filterOptions,
  listEffortLevels,
  listSidebarEntries,
  type ModelPickerOption,
  type SidebarEntry,
  selectShown,
  toggleOption,
  uniqueOptions,
} from './picker_options';
import { classifyModelCategory } from './provider_brands';
import { ProviderCategoryIcon } from './provider_icon';
import { ReasoningEffortMeter } from './reasoning_effort_meter';

interface ModelPickerProps {
  /**
   * Options without an id are dropped, and of several with the same id the first stays.
   */
  options: readonly ModelPickerOption[];
  /** The ids of what is selected. */
  value?: readonly string[];
  /**
   * Receives the complete new selection, not the difference. The picker keeps no copy, so the rows
   * change only once the parent passes the new `value` back.
   */
  onChange?(value: string[]): void;
  /**
   * True unless given. With false, choosing a row replaces the selection, choosing it again
   * empties it, and Enter in the search can pick the first match.
   */
  multiple?: boolean;
  disabled?: boolean;
  searchPlaceholder?: string;
  /** For when there is nothing to choose from. */
  emptyText?: string;
  compactHeight?: boolean;
  /** Sets another height for the list. */
  listClassName?: string;
  className?: string;
  /** With a single choice: offer the levels of thinking. */
  showThinkingEffort?: boolean;
  /**
   * A starting value that the user's pick may override; a later change of this prop takes over
   * again.
   */
  effort?: string;
  onEffortChange?(effort: string): void;
  /** In place of the chosen option's own levels; none offers nothing. */
  supportedReasoningEfforts?: readonly string[] | null;
  /**
   * Counts only with `multiple`. Turning it off removes the checkboxes as well as the bulk buttons
   * and the counts.
   */
  showSelectionControls?: boolean;
  /** Stands at the end of each row. */
  rowAction?(option: ModelPickerOption): ReactNode;
  /** Makes the rows draggable. */
  onOptionDragStart?(event: DragEvent, option: ModelPickerOption): void;
  onOptionDragEnd?(event: DragEvent, option: ModelPickerOption): void;
}

/**
 * Names an entry for the sidebar's tooltip and for the line above the list. A provider called
 * "group" isn't a brand, so the translated word for model groups replaces it.
 */
function nameSidebarEntry(entry: SidebarEntry, texts: ModelTexts): string {
  if (entry.kind === 'all') return texts.allModels;
  if (entry.kind === 'family') return nameModelFamily(entry.family, texts);
  return entry.provider === 'group' ? texts.modelGroups : entry.provider;
}

function Trait({ testId, tip, children }: { testId?: string; tip?: string; children: ReactNode }) {
  return (
    <span
      data-testid={testId}
      title={tip}
      className="inline-flex items-center gap-micro whitespace-nowrap [&_svg]:size-icon-2xs"
    >
      {children}
    </span>
  );
}

/** A model's abilities, in small print. */
function Traits({ option }: { option: ModelPickerOption }) {
  const texts = useModelTexts();
  const { id, protocol, capabilities = [], compatibilityTestIds: testIds = {} } = option;
  // `??` falls back only on a missing value: a `contextWindow` of 0 is kept and then shows no size
  // at all.
  const contextSize = option.contextWindow ?? option.maxContextTokens;
  // Null for a model that lists no levels; supportsReasoning then decides whether the plain word
  // for thinking appears instead.
  const efforts = getSupportedReasoningEfforts(option);
  const tiers = getServiceTiers(option);
  // `||` instead of `??`, because a name of blanks trims to an empty string and must give way to
  // the id: `{ id: 'fast', name: ' ' }` reads "fast".
  const tierName = (tier: { id: string; name?: string }) => tier.name?.trim() || tier.id;
  return (
    <span className="flex flex-wrap gap-x-item-gap text-2xs text-muted-foreground">
      {testIds.defaultPrimary && <Trait testId={testIds.defaultPrimary}>{texts.defaultPrimary}</Trait>}
      {protocol && <Trait>{protocol}</Trait>}
      {contextSize ? <Trait testId={testIds.context}>{formatContextSize(contextSize)}</Trait> : null}
      {capabilities.includes('vision') && <Trait testId={testIds.vision}>{texts.vision}</Trait>}
      {capabilities.includes('tools') && <Trait testId={testIds.tools}>{texts.tools}</Trait>}
      {efforts ? (
        <Trait
          testId={testIds.thinking ?? `model-picker-thinking-${id}`}
          tip={texts.thinkingLevels + efforts.join(' / ')}
        >
          <Sparkles aria-hidden />
          {efforts.join('/')}
        </Trait>
      ) : (
        supportsReasoning(option) && (
          <Trait testId={testIds.thinking}>
            <Sparkles aria-hidden />
            {texts.thinking}
          </Trait>
        )
      )}
      {tiers && (
        <Trait
          testId={testIds.speedTier ?? `model-picker-speed-${id}`}
          tip={tiers.map((tier) => [tierName(tier), tier.description].filter(Boolean).join(': ')).join(' · ')}
        >
          <Zap aria-hidden className="text-warning-foreground-aa" />
          {tiers.map(tierName).join('/')}
        </Trait>
      )}
      {capabilities.includes('attachments') && (
        <Trait testId={testIds.attachments}>{texts.attachments}</Trait>
      )}
    </span>
  );
}

interface RowProps extends Pick<ModelPickerProps, 'rowAction' | 'onOptionDragStart' | 'onOptionDragEnd'> {
  option: ModelPickerOption;
  isSelected: boolean;
  /**
   * Joins two causes: the whole picker is disabled, or just this option. Either one also stops
   * dragging.
   */
  isDisabled: boolean;
  isMultiple: boolean;
  /**
   * Separate from `isMultiple`, since a multiple choice may hide its selection controls. The box
   * mirrors `isSelected`, while the button around it takes the click.
   */
  hasCheckbox: boolean;
  /**
   * Takes no argument because the picker has already bound the option. In a multiple choice the
   * result follows the order of the options and leaves out disabled or unknown ids.
   */
  onToggle(): void;
}

/** The names of the daemon's own categories. */
const CATEGORY_KEYS = new Map<string | undefined, MessageKey>([
  ['text', 'settings.space.modelCategoryText'],
  ['image', 'settings.space.modelCategoryImage'],
  ['video', 'settings.space.modelCategoryVideo'],
  ['audio', 'settings.space.modelCategoryAudio'],
  ['music', 'settings.space.modelCategoryMusic'],
]);

/**
 * The main button must stay a direct child of the `li`, as walkThroughList finds its stops by `li
 * > button`. The row action stands beside it, since a button can't contain another; an enabled
 * button that `rowAction` returns without a wrapper becomes a stop for the arrows too.
 */
function Row(props: RowProps) {
  const { option, isSelected, isDisabled, isMultiple, hasCheckbox, rowAction } = props;
  const { onOptionDragStart, onOptionDragEnd } = props;
  const { id, displayName, label, provider, category, compatibilityTestIds } = option;
  const t = useMessages();
  // A category outside the map has no key, and the badge then shows it untranslated. With a
  // `rowAction` there is no badge.
  const categoryKey = CATEGORY_KEYS.get(category);
  return (
    <li
      data-testid={compatibilityTestIds?.item ?? `model-picker-option-${id}`}
      draggable={!!onOptionDragStart && !isDisabled}
      onDragStart={(event) => onOptionDragStart?.(event, option)}
      onDragEnd={(event) => onOptionDragEnd?.(event, option)}
      className={mergeClasses(
        'flex items-center gap-item-gap rounded-lg pr-card-pad-sm transition-colors hover:bg-muted/half',
        isSelected && 'bg-accent text-accent-foreground hover:bg-accent',
        isDisabled && 'opacity-half',
      )}
    >
      <button
        type="button"
        disabled={isDisabled}
        aria-pressed={isSelected}
        onClick={props.onToggle}
        className="flex min-w-none flex-1 items-center gap-item-gap rounded-lg px-badge-inset py-control-tight text-left outline-none focus-visible:ring-2 focus-visible:ring-ring"
      >
        {hasCheckbox && <Checkbox inert checked={isSelected} disabled={isDisabled} />}
        <ProviderCategoryIcon provider={classifyModelCategory(option)} />
        <span className="grid min-w-none flex-1">
          <span className="flex min-w-none items-center gap-item-gap">
            <ModelLabel label={displayName || label || id} className="font-medium" />
            {/* Of a group, the badge says it. */}
            {provider && provider !== 'group' && (
              <span className="shrink-[9999] truncate font-mono text-2xs text-muted-foreground">
                {provider}
              </span>
            )}
            {!isMultiple && isSelected && (
              <Check aria-hidden className="size-icon-xs shrink-0 text-primary" />
            )}
          </span>
          <Traits option={option} />
        </span>
      </button>
      {rowAction
        ? rowAction(option)
        : category && (
            <Badge variant="secondary" size="2xs">
              {categoryKey ? t(categoryKey) : category}
            </Badge>
          )}
    </li>
  );
}

function Sidebar({
  entries,
  active,
  onPick,
}: {
  entries: SidebarEntry[];
  /**
   * Compared by identity, so it must be an element of `entries` and not an equal copy; otherwise
   * no button appears pressed.
   */
  active: SidebarEntry;
  /**
   * Hands over the key alone, which the picker looks up again on each render.
   */
  onPick(key: string): void;
}) {
  const texts = useModelTexts();
  return (
    <fieldset
      aria-label={texts.providers}
      className="flex shrink-0 flex-col gap-stack overflow-y-auto overflow-x-hidden border-border-subtle border-r p-stack"
    >
      {entries.map((entry) => (
        <Tooltip key={entry.key}>
          <TooltipTrigger
            aria-label={nameSidebarEntry(entry, texts)}
            description=""
            aria-pressed={entry === active}
            onClick={() => onPick(entry.key)}
            className={mergeClasses(
              `flex size-control-sm shrink-0 items-center justify-center rounded-md outline-none transition-colors
               hover:bg-muted/half focus-visible:ring-2 focus-visible:ring-ring`,
              entry === active && 'bg-card shadow-sm hover:bg-card',
            )}
          >
            <ProviderCategoryIcon provider={entry.key} />
          </TooltipTrigger>
          <TooltipContent side="right" sideOffset={6}>
            {nameSidebarEntry(entry, texts)}
          </TooltipContent>
        </Tooltip>
      ))}
    </fieldset>
  );
}

/**
 * Holds no state: the picker passes the current effort in and stores what is picked. An effort
 * that isn't among the levels, compared with its exact case, leaves all the radios unchecked.
 */
function EffortBar({
  levels,
  effort,
  onPick,
}: {
  levels: readonly string[];
  effort: string;
  onPick(effort: string): void;
}) {
  return (
    <div
      data-testid="model-picker-thinking-bar"
      className="flex flex-wrap items-center gap-item-gap border-border-subtle border-t px-card-compact py-card-pad-sm text-xs"
    >
      <ReasoningEffortMeter effort={effort} levels={levels} />
      <span className="text-muted-foreground">Thinking</span>
      <div role="radiogroup" aria-label="Thinking effort" className="ml-auto flex flex-wrap gap-stack">
        {levels.map((level) => (
          // biome-ignore lint/a11y/useSemanticElements: a radio input has no text of its own
          <button
            key={level}
            type="button"
            role="radio"
            aria-checked={level === effort}
            onClick={() => onPick(level)}
            className={mergeClasses(
              `rounded-md px-card-pad-sm py-micro text-muted-foreground outline-none transition-colors
               hover:bg-muted/half focus-visible:ring-2 focus-visible:ring-ring`,
              level === effort && 'bg-accent text-accent-foreground hover:bg-accent',
            )}
          >
            {level}
          </button>
        ))}
      </div>
    </div>
  );
}

/** The arrows lead from the search through the list. */
function walkThroughList(event: KeyboardEvent<HTMLElement>): void {
  // Keys other than these two give undefined, which ends the function below before the key's
  // default action is stopped.
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  // Gathered anew on each key press, because the search and scrolling change which rows exist. The
  // result follows the document's order, so the search comes first, and disabled rows are passed
  // over.
  const stops = [
    ...event.currentTarget.querySelectorAll<HTMLElement>('input[type="search"], li > button:enabled'),
  ];
  // Is -1 when the focus is elsewhere, say on a sidebar button or a thinking level, so the arrows
  // keep their usual effect there.
  const place = event.target instanceof HTMLElement ? stops.indexOf(event.target) : -1;
  // While an input method is composing text, the arrows belong to its list of candidates.
  if (!step || place < 0 || event.nativeEvent.isComposing) return;
  event.preventDefault();
  // From the search at place 0, the down arrow leads to stop 1, the first enabled row, and the up
  // arrow leads back. Beyond either end there is no element, and the focus stays where it is.
  stops[place + step]?.focus();
}

/** A list from which one or several models are chosen. */
export function ModelPicker({
  options,
  value = [],
  onChange,
  multiple = true,
  disabled = false,
  searchPlaceholder,
  emptyText,
  compactHeight = false,
  listClassName,
  className,
  showThinkingEffort = true,
  effort,
  onEffortChange,
  supportedReasoningEfforts,
  showSelectionControls = true,
  ...rowProps
}: ModelPickerProps) {
  const texts = useModelTexts();
  const [search, setSearch] = useState('');
  // A key instead of the entry itself, since the entries are rebuilt whenever the options change.
  const [activeKey, setActiveKey] = useState('all');
  const [isOnlySelected, setIsOnlySelected] = useState(false);
  // `given` remembers the prop that was last seen, so that a new value from the parent can be told
  // from a mere render with the old one.
  const [chosenEffort, setChosenEffort] = useState({
    given: effort,
    effort: effort || DEFAULT_REASONING_EFFORT,
  });
  // Adjusts the state during rendering, so React starts over before showing the outdated level;
  // storing `given` ends the repetition. Given "low", a pick of "high" survives further renders
  // with "low", until the parent passes "medium". An empty or missing value keeps the level
  // already chosen.
  if (effort !== chosenEffort.given) {
    setChosenEffort({ given: effort, effort: effort || chosenEffort.effort });
  }

  const unique = useMemo(() => uniqueOptions(options), [options]);
  const entries = useMemo(() => listSidebarEntries(unique), [unique]);
  // The first entry stands for everything. Taking it from the list keeps its identity, on which
  // the comparisons with `active` depend.
  const all: SidebarEntry = entries[0] ?? { key: 'all', kind: 'all' };
  // When new options no longer contain the chosen provider or family, the whole list is shown. The
  // key stays stored, so the choice returns if the entry does.
  const active = entries.find(({ key }) => key === activeKey) ?? all;
  // `undefined` switches the filter for selected ones off, whereas an empty `value` lets nothing
  // through.
  const shown = useMemo(
    () => filterOptions(unique, { entry: active, search, selected: isOnlySelected ? value : undefined }),
    [unique, active, search, isOnlySelected, value],
  );
  // Only the drawn rows come from here; counts and bulk buttons work on the whole of `shown`. The
  // second argument changes with the sidebar entry and the search text, not with the selection.
  const rows = useGrowingList(shown, `${active.key} ${search}`);
  const isSearching = search.trim() !== '';
  // Decides what the bulk buttons do. With "a" selected and "b" and "c" shown, selecting gives a,
  // b, c under a filter; without one, the selection becomes exactly the enabled options.
  const isFiltered = isSearching || active !== all || isOnlySelected;
  // The order matters: with the filter for selected ones on and nothing selected, the reason is
  // the empty selection, whatever the search says. Next comes a picker without options, and what
  // remains is a filter that matches nothing.
  const describeEmptyList = () => {
    if (isOnlySelected && value.length === 0) return texts.noneSelected;
    return unique.length === 0 ? (emptyText ?? texts.noModels) : texts.noMatch;
  };
  const hasControls = multiple && showSelectionControls;
  // Can be smaller than `value.length`, as selected models may be hidden by the filter or absent
  // from the options. The text about matches is emphasized in that case.
  const selectedShown = shown.filter(({ id }) => value.includes(id)).length;
  // Only a missing prop leads to the chosen option's levels; null or an empty list removes the
  // bar. With nothing selected the lookup finds no option, and listEffortLevels answers with the
  // usual four levels.
  const levels =
    supportedReasoningEfforts === undefined
      ? listEffortLevels(unique.find(({ id }) => value.includes(id)))
      : (supportedReasoningEfforts ?? []);

  // The one way to `onChange` for rows, buttons and the Enter key, so the check for `disabled`
  // covers them all.
  const change = (next: string[]) => {
    if (!disabled) onChange?.(next);
  };
  // Also leaves the view of selected models, which would otherwise be empty at once. Search and
  // sidebar entry stay. Unlike deselecting what is shown, this removes hidden, disabled and
  // unknown ids too.
  const clear = () => {
    setIsOnlySelected(false);
    change([]);
  };
  const controlButton = (label: string, testId: string, onClick: () => void) => (
    <Button size="sm" variant="outline" testid={testId} disabled={disabled} onClick={onClick}>
      {label}
    </Button>
  );

  // The keys are handled on the outermost element because search and rows lie in different
  // branches below it. The sidebar needs more than two entries: with "all" and a single provider,
  // both would show the same list.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are pressed in the controls within
    <div
      data-testid="model-picker"
      onKeyDown={walkThroughList}
      className={mergeClasses('flex min-w-none overflow-hidden text-sm', className)}
    >
      {entries.length > 2 && <Sidebar entries={entries} active={active} onPick={setActiveKey} />}
      <div className={mergeClasses('flex min-w-none flex-1 flex-col', !compactHeight && 'min-h-empty-sm')}>
        <div className="flex flex-col gap-control-tight p-card-pad-sm">
          <div className="flex items-center gap-item-gap">
            <div className="relative min-w-none flex-1">
              <Search
                aria-hidden
                className="pointer-events-none absolute top-1/2 left-card-pad-sm size-icon-xs -translate-y-1/2 text-muted-foreground"
              />
              <Input
                type="search"
                size="xs"
                value={search}
                onValueChange={setSearch}
                disabled={disabled}
                placeholder={searchPlaceholder ?? texts.search}
                aria-label={searchPlaceholder ?? texts.search}
                data-testid="model-picker-search"
                onKeyDown={(event) => {
                  // The first match of the full filtered list, which is undefined when nothing
                  // matches.
                  const [first] = shown;
                  // Enter that confirms an input method's text must not choose a model. In a
                  // multiple choice the key keeps its default action.
                  if (event.key !== 'Enter' || event.nativeEvent.isComposing || multiple) return;
                  // Comes before the check for a match, so that Enter never submits a surrounding
                  // form from a single choice, even if nothing is picked.
                  event.preventDefault();
                  // Without a search text the first row would be an arbitrary pick. A disabled
                  // first match isn't skipped in favour of the second, and a model that is already
                  // chosen stays chosen, as this doesn't toggle.
                  if (isSearching && first && !first.disabled) change([first.id]);
                }}
                className="pl-section"
              />
            </div>
            {hasControls && (
              <>
                {controlButton(
                  isFiltered ? texts.selectShown : texts.selectAll,
                  'model-picker-select-all',
                  () => change(selectShown(shown, value, isFiltered)),
                )}
                {isFiltered
                  ? controlButton(texts.deselectShown, 'model-picker-clear-filtered', () =>
                      change(deselectShown(shown, value)),
                    )
                  : controlButton(texts.selectNone, 'model-picker-clear-all', clear)}
              </>
            )}
          </div>
          {hasControls && (
            <div className="flex min-h-control-xs flex-wrap items-center gap-item-gap text-muted-foreground text-xs">
              <span data-testid="model-picker-count" className="tabular-nums">
                {texts.selectedOf(value.length, unique.length)}
              </span>
              {isSearching && (
                <span className={mergeClasses(value.length > selectedShown && 'font-medium text-foreground')}>
                  {texts.matches(shown.length, selectedShown)}
                </span>
              )}
              {(value.length > 0 || isOnlySelected) && (
                <Button
                  size="2xs"
                  variant={isOnlySelected ? 'secondary' : 'ghost'}
                  testid="model-picker-only-selected"
                  aria-pressed={isOnlySelected}
                  disabled={disabled}
                  onClick={() => setIsOnlySelected(!isOnlySelected)}
                  className="ml-auto"
                >
                  {texts.onlySelected}
                </Button>
              )}
              {isFiltered && value.length > 0 && (
                <Button
                  size="2xs"
                  variant="destructive-ghost"
                  testid="model-picker-clear-all"
                  disabled={disabled}
                  onClick={clear}
                >
                  {texts.clearAll}
                </Button>
              )}
            </div>
          )}
        </div>
        <div className="flex justify-between px-card-compact pb-stack text-2xs text-muted-foreground">
          <span>{nameSidebarEntry(active, texts)}</span>
          <span className="tabular-nums">{texts.modelCount(shown.length)}</span>
        </div>
        {shown.length > 0 ? (
          <ul
            aria-label={texts.modelList}
            data-testid="model-picker-list"
            onScroll={rows.onScroll}
            className={mergeClasses(
              'flex-1 overflow-y-auto p-stack pt-none',
              compactHeight ? 'max-h-compact-list' : 'max-h-settings-list',
              listClassName,
            )}
          >
            {rows.items.map((option) => (
              <Row
                key={option.id}
                option={option}
                isSelected={value.includes(option.id)}
                isDisabled={disabled || !!option.disabled}
                isMultiple={multiple}
                hasCheckbox={hasControls}
                onToggle={() => change(toggleOption(unique, value, option, multiple))}
                {...rowProps}
              />
            ))}
          </ul>
        ) : (
          <p
            role="status"
            data-testid="model-picker-empty"
            className="flex-1 p-card-compact text-center text-muted-foreground"
          >
            {describeEmptyList()}
          </p>
        )}
        {showThinkingEffort && !multiple && levels.length > 0 && (
          <EffortBar
            levels={levels}
            effort={chosenEffort.effort}
            onPick={(level) => {
              // Stored here as well as reported, so the bar works even if the parent passes no
              // `effort`. `given` stays untouched, which keeps the next render from undoing the
              // pick.
              setChosenEffort({ ...chosenEffort, effort: level });
              onEffortChange?.(level);
            }}
          />
        )}
      </div>
    </div>
  );
}
