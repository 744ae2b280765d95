/*
 * Draws the model menu as a cmdk list: the default, the groups, a chosen group that is gone, and
 * the single models. The search text belongs to the caller: typing reports it through onSearch,
 * and it returns as a prop that narrows the whole menu. Only then is a window cut from the single
 * models, which grows on scrolling, so a search also reaches entries that weren't drawn. A pick
 * leaves through onPick, and the list doesn't mark it by itself but waits for a new menu.
 */
import { Command } from 'cmdk';
import { Check, Shield, TriangleAlert } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import { Badge } from '../design/badge';
import { mergeClasses } from '../design/merge_classes';
import type { ModelChoiceCommand } from '../stores/model_choice_store';
import { useMessages } from '../texts/message_formatter';
import { useGrowingList } from './growing_list';
import { ModelLabel } from './model_label';
import {
  type GroupEntry,
  type ModelMenu,
  type ModelMenuEntry,
  type ModelMenuInputs,
  searchModelMenu,
} from './model_menu';
import { useModelTexts } from './model_texts';
import { ProviderBrandIcon } from './provider_brand_icon';

/**
 * The selected state is cmdk's highlight, which moves with the keyboard and pointer. It is not the
 * model in use, which has aria-current and a check mark.
 */
const itemClass = `flex cursor-default select-none items-center gap-item-gap rounded-lg px-badge-inset py-control-tight
  text-sm outline-none data-[selected=true]:bg-accent data-[selected=true]:text-accent-foreground`;
const headingClass = 'px-badge-inset pt-card-pad-sm pb-stack font-medium text-2xs text-muted-foreground';
/** A separator goes where a search leaves nothing above it: the line under the search is enough. */
const separatorClass = '-mx-stack my-stack h-hairline bg-border/half first:hidden';
const noteClass = 'px-badge-inset py-control-tight text-muted-foreground text-xs';

function EntryItem({
  entry,
  testId,
  detail,
  onPick,
  children,
}: {
  entry: ModelMenuEntry;
  /**
   * Serves as cmdk's value as well, so it has to tell entries apart and match the id that is
   * highlighted at first.
   */
  testId: string;
  /** Stands behind the label in brackets. */
  detail?: string;
  onPick(choice: ModelChoiceCommand): void;
  /**
   * Stands at the right end, and gives way to the note that the entry is unavailable.
   */
  children?: ReactNode;
}) {
  const texts = useModelTexts();
  const { choice, isCurrent, isGone, label, provider, modelId } = entry;
  // An entry without a choice is disabled, and onSelect checks again, which also rules out null
  // for onPick. For entries not in use, aria-current is undefined rather than false, so the
  // attribute is left out.
  return (
    <Command.Item
      value={testId}
      disabled={!choice}
      data-testid={testId}
      aria-current={isCurrent || undefined}
      onSelect={() => choice && onPick(choice)}
      className={mergeClasses(
        itemClass,
        isCurrent && 'font-medium',
        !choice && 'cursor-not-allowed opacity-half',
      )}
    >
      <ProviderBrandIcon provider={provider} modelId={modelId} />
      {/* Beside a long label, what is behind it wraps out of sight. */}
      <span className="flex h-lh min-w-none flex-wrap items-center gap-x-item-gap overflow-hidden">
        <ModelLabel label={label} className="max-w-full" />
        {detail && (
          // The brackets stay where there isn't room for all of it.
          <span className="flex h-lh min-w-none max-w-max flex-[1_1_14ch] items-center text-2xs text-muted-foreground">
            (<ModelLabel label={detail} />)
          </span>
        )}
      </span>
      <span className="ml-auto flex shrink-0 items-center gap-item-gap text-2xs text-muted-foreground">
        {isGone ? <span className="text-warning-foreground-aa">{texts.unavailable}</span> : children}
        {isCurrent && <Check aria-hidden className="size-icon-xs text-primary" />}
      </span>
    </Command.Item>
  );
}

/**
 * Says what kind of group it is, from the weakest case up: a draft that can't be chosen, a mere
 * name for one model, or a chain with fallbacks.
 */
function GroupMark({ group }: { group: GroupEntry }) {
  const t = useMessages();
  const { choice, fallbackCount, chain, testId } = group;
  if (!choice)
    return <span title={t('chat.modelGroupEmptyDraftTooltip')}>{t('chat.modelGroupEmptyDraft')}</span>;
  // Must come after the check for drafts, since a draft without fallbacks would also end up here.
  if (fallbackCount === 0) return t('chat.modelGroupAliasOnly');
  // The count leaves out the group's own model: a chain of three shows 2. The full chain is in the
  // tooltip and, for screen readers, in the hidden text.
  return (
    <Badge variant="secondary" size="2xs" title={chain} data-testid={`group-badge-${testId}`}>
      <Shield aria-hidden className="size-icon-2xs" />
      {t('chat.modelGroupFallbackSummary', { count: fallbackCount })}
      <span data-testid={`group-chain-preview-${testId}`} className="sr-only">
        {chain}
      </span>
    </Badge>
  );
}

/**
 * Returns a fragment so that the separator is a direct child of the list. Within a wrapper of its
 * own, each separator would be a first child and therefore hidden.
 */
function SectionHeading({ testId, children }: { testId: string; children: ReactNode }) {
  return (
    <>
      <div className={separatorClass} />
      <p data-testid={testId} className={headingClass}>
        {children}
      </p>
    </>
  );
}

/**
 * The pool is passed beside the menu because menu.groups is empty in several cases: while loading,
 * after an error, and when no group has a name or fallbacks.
 */
interface ModelMenuListProps extends Pick<ModelMenuInputs, 'primaries' | 'primariesError'> {
  menu: ModelMenu;
  search: string;
  onSearch(search: string): void;
  onPick(choice: ModelChoiceCommand): void;
}

/** Why there are no groups to choose from. */
function GroupNote({ primaries, primariesError }: Pick<ModelMenuInputs, 'primaries' | 'primariesError'>) {
  const t = useMessages();
  // Goes before the check for null, as a failed load can leave primaries null and would otherwise
  // read as loading for good.
  if (primariesError) {
    return (
      <p className={mergeClasses(noteClass, 'text-destructive-text')}>{t('chat.modelCatalogUnavailable')}</p>
    );
  }
  if (!primaries) return <p className={noteClass}>{t('common.loading')}</p>;
  // A pool that isn't empty yields false, which React draws as nothing.
  return (
    primaries.length === 0 && (
      <p data-testid="empty-primaries-notice" className={noteClass}>
        {t('chat.emptyPrimariesPool')}
      </p>
    )
  );
}

/**
 * The prefixes keep a group and a model of the same name apart. The rows and the first highlight
 * both take their ids from these two functions, so they can't drift apart.
 */
const groupIdOf = ({ testId }: GroupEntry): string => `model-group-item-${testId}`;
const directIdOf = ({ testId }: ModelMenuEntry): string => `model-item-${testId}`;

/** The searchable list of models. It filters by itself: providers can offer thousands. */
export function ModelMenuList(props: ModelMenuListProps) {
  const { menu, search, onSearch, primaries, primariesError, onPick } = props;
  const t = useMessages();
  // Ranking goes through every entry, so it is repeated only for a new menu or search. This helps
  // as long as the caller doesn't build a new menu object on each render.
  const { followDefault, groups, brokenGroup, direct } = useMemo(
    () => searchModelMenu(menu, search),
    [menu, search],
  );
  // The index counts within the filtered entries. It matters on the first render alone: at 100 the
  // window begins as 70 to 130, and at -1, with none in use, it begins at 0.
  const shownDirect = useGrowingList(
    direct,
    search,
    direct.findIndex(({ isCurrent }) => isCurrent),
  );
  // Enter alone changes nothing: at first the present entry is highlighted, and none where it doesn't show.
  const [presentId] = useState(
    () =>
      (menu.followDefault.isCurrent ? menu.followDefault.testId : undefined) ??
      menu.groups.filter(({ isCurrent }) => isCurrent).map(groupIdOf)[0] ??
      menu.direct.filter(({ isCurrent }) => isCurrent).map(directIdOf)[0] ??
      'none',
  );
  // Blanks alone don't count as a search, so the heading and the note on the groups stay.
  const isSearching = search.trim() !== '';
  // A chosen group that is gone keeps the section's heading too, even when it is the only match.
  const hasGroups = groups.length > 0 || brokenGroup.length > 0;
  // Looks at all matches and not at the window, which might hold fewer.
  const isEmpty = followDefault.length === 0 && !hasGroups && direct.length === 0;
  // cmdk's own filter is off, as the entries arrive already filtered and ranked. Without a search
  // the groups' heading shows even above no groups, so that the note has its place. The index in a
  // group's key keeps keys distinct where two groups share a name.
  return (
    <Command shouldFilter={false} label={t('chat.selectModel')} defaultValue={presentId}>
      {/* A field of its own: one whose text the list sets would have the first entry highlighted. */}
      <Command.Input asChild>
        <input
          value={search}
          onChange={({ target }) => onSearch(target.value)}
          data-testid="model-select-search-input"
          placeholder={t('chat.modelSelectorSearchPlaceholder')}
          className="h-control-lg w-full border-border-subtle border-b bg-transparent px-card-compact text-sm outline-none"
        />
      </Command.Input>
      <Command.List
        data-testid="model-select-list"
        onScroll={shownDirect.onScroll}
        className="max-h-empty-sm overflow-y-auto p-stack"
      >
        {isEmpty && (
          <p data-testid="model-select-empty" className={noteClass}>
            {t('chat.modelSelectorEmpty')}
          </p>
        )}
        {followDefault.map((entry) => (
          <EntryItem key={entry.testId} entry={entry} testId={entry.testId} onPick={onPick}>
            {t('chat.modelDefaultBadge')}
          </EntryItem>
        ))}
        {(!isSearching || hasGroups) && (
          <SectionHeading testId="model-group-section">{t('chat.modelGroupSectionTitle')}</SectionHeading>
        )}
        {!isSearching && <GroupNote primaries={primaries} primariesError={primariesError} />}
        {groups.map((group, index) => (
          <EntryItem
            key={`${index} ${group.testId}`}
            entry={group}
            testId={groupIdOf(group)}
            detail={group.modelLabel}
            onPick={onPick}
          >
            <GroupMark group={group} />
          </EntryItem>
        ))}
        {brokenGroup.map(({ groupId, name }) => (
          <Command.Item
            key={groupId}
            value={`broken ${groupId}`}
            disabled
            data-testid={`model-group-item-broken-${groupId}`}
            className={mergeClasses(itemClass, 'bg-muted/subtle text-destructive-text')}
          >
            <TriangleAlert aria-hidden className="size-icon-xs shrink-0" />
            <span className="truncate">{t('chat.modelGroupBrokenDeleted', { name })}</span>
          </Command.Item>
        ))}
        {direct.length > 0 && (
          <SectionHeading testId="model-direct-section">{t('chat.modelDirectSectionTitle')}</SectionHeading>
        )}
        {shownDirect.items.map((entry) => (
          <EntryItem key={entry.testId} entry={entry} testId={directIdOf(entry)} onPick={onPick}>
            {entry.isCurrent && t('chat.modelSelectedBadge')}
          </EntryItem>
        ))}
      </Command.List>
    </Command>
  );
}
