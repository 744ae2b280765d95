import { Command, defaultFilter } from 'cmdk';
import { Bot, Check, ChevronDown, Shield, TriangleAlert } from 'lucide-react';
import { memo, type ReactNode, useMemo, useState } from 'react';
import { Badge } from '../design/badge';
import { Button } from '../design/button';
import { mergeClasses } from '../design/merge_classes';
import { Popover, PopoverContent, PopoverTrigger } from '../design/popover';
import { spaceMemoryTabHref } from '../shell/route_hash';
import type { ModelChoiceCommand } from '../stores/model_choice_store';
import { useMessages } from '../texts/message_formatter';
import {
  describeModelMenu,
  type GroupEntry,
  type ModelMenu,
  type ModelMenuEntry,
  type ModelMenuInputs,
} from './model_menu';
import { useModelTexts } from './model_texts';
import { ProviderBrandIcon } from './provider_brand_icon';

const itemClass = `flex cursor-default select-none items-center gap-item-gap rounded-lg px-badge-inset py-control-tight
  text-sm outline-none data-[selected=true]:bg-accent data-[selected=true]:text-accent-foreground`;
const headingClass = 'px-badge-inset pt-card-pad-sm pb-stack font-medium text-2xs text-muted-foreground';
const separatorClass = '-mx-stack my-stack h-hairline bg-border/half';
const noteClass = 'px-badge-inset py-control-tight text-muted-foreground text-xs';

function EntryItem({
  entry,
  testId,
  detail,
  onPick,
  children,
}: {
  entry: ModelMenuEntry;
  testId: string;
  /** Stands behind the label in brackets. */
  detail?: string;
  onPick(choice: ModelChoiceCommand): void;
  children?: ReactNode;
}) {
  const { choice, isCurrent, label, provider, modelId, searchText } = entry;
  return (
    <Command.Item
      value={testId}
      keywords={[searchText]}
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
      <span className="truncate">{label}</span>
      {detail && <span className="truncate font-mono text-2xs text-muted-foreground">({detail})</span>}
      <span className="ml-auto flex shrink-0 items-center gap-item-gap text-2xs text-muted-foreground">
        {children}
        {isCurrent && <Check aria-hidden className="size-icon-xs text-primary" />}
      </span>
    </Command.Item>
  );
}

function GroupMark({ group }: { group: GroupEntry }) {
  const t = useMessages();
  const { choice, fallbackCount, chain, testId } = group;
  if (!choice)
    return <span title={t('chat.modelGroupEmptyDraftTooltip')}>{t('chat.modelGroupEmptyDraft')}</span>;
  if (fallbackCount === 0) return t('chat.modelGroupAliasOnly');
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

interface MenuProps {
  menu: ModelMenu;
  primaries: ModelMenuInputs['primaries'];
  primariesError?: string | null;
  onPick(choice: ModelChoiceCommand): void;
}

function GroupSection({ menu, primaries, primariesError, onPick }: MenuProps) {
  const t = useMessages();
  if (primariesError) {
    return (
      <p className={mergeClasses(noteClass, 'text-destructive-text')}>{t('chat.modelCatalogUnavailable')}</p>
    );
  }
  if (!primaries) return <p className={noteClass}>{t('common.loading')}</p>;
  if (primaries.length === 0) {
    return (
      <p data-testid="empty-primaries-notice" className={noteClass}>
        {t('chat.emptyPrimariesPool')}
      </p>
    );
  }
  return menu.groups.map((group, index) => (
    <EntryItem
      key={index}
      entry={group}
      testId={`model-group-item-${group.testId}`}
      detail={group.modelLabel}
      onPick={onPick}
    >
      <GroupMark group={group} />
    </EntryItem>
  ));
}

function ModelList(props: MenuProps) {
  const t = useMessages();
  const { menu, onPick } = props;
  const { followDefault, brokenGroup, direct } = menu;
  return (
    <Command.List data-testid="model-select-list" className="max-h-empty-sm overflow-y-auto p-stack">
      <Command.Empty data-testid="model-select-empty" className={noteClass}>
        {t('chat.modelSelectorEmpty')}
      </Command.Empty>
      <EntryItem entry={followDefault} testId="model-follow-default" onPick={onPick}>
        {t('chat.modelDefaultBadge')}
      </EntryItem>
      <Command.Separator className={separatorClass} />
      <Command.Group
        heading={
          <span data-testid="model-group-section" className={headingClass}>
            {t('chat.modelGroupSectionTitle')}
          </span>
        }
      >
        <GroupSection {...props} />
        {brokenGroup && (
          <Command.Item
            value={`broken ${brokenGroup.groupId}`}
            keywords={[brokenGroup.searchText]}
            disabled
            data-testid={`model-group-item-broken-${brokenGroup.groupId}`}
            className={mergeClasses(itemClass, 'bg-muted/subtle text-destructive-text')}
          >
            <TriangleAlert aria-hidden className="size-icon-xs shrink-0" />
            <span className="truncate">{t('chat.modelGroupBrokenDeleted', { name: brokenGroup.name })}</span>
          </Command.Item>
        )}
      </Command.Group>
      {direct.length > 0 && <Command.Separator className={separatorClass} />}
      {direct.length > 0 && (
        <Command.Group
          heading={
            <span data-testid="model-direct-section" className={headingClass}>
              {t('chat.modelDirectSectionTitle')}
            </span>
          }
        >
          {direct.map((entry) => (
            <EntryItem
              key={entry.testId}
              entry={entry}
              testId={`model-item-${entry.testId}`}
              onPick={onPick}
            />
          ))}
        </Command.Group>
      )}
    </Command.List>
  );
}

export interface ComposerModelSelectProps extends ModelMenuInputs {
  showModelIcon?: boolean;
  className?: string;
  onSelectModel(choice: ModelChoiceCommand): void;
}

/** Which model answers in a conversation. */
export const ComposerModelSelect = memo(function ComposerModelSelect({
  modelChoice,
  primaries,
  primariesError,
  availableProviders,
  providerDisplayNames,
  defaultProvider,
  defaultModelId,
  showModelIcon = true,
  className,
  onSelectModel,
}: ComposerModelSelectProps) {
  const t = useMessages();
  const texts = useModelTexts();
  const [isOpen, setIsOpen] = useState(false);
  const [search, setSearch] = useState('');
  const menu = useMemo(
    () =>
      describeModelMenu(
        {
          modelChoice,
          primaries,
          primariesError,
          availableProviders,
          providerDisplayNames,
          defaultProvider,
          defaultModelId,
        },
        t,
        texts,
      ),
    [
      modelChoice,
      primaries,
      primariesError,
      availableProviders,
      providerDisplayNames,
      defaultProvider,
      defaultModelId,
      t,
      texts,
    ],
  );
  const { label, provider, modelId, isDefault, isLoading } = menu.button;

  function pick(choice: ModelChoiceCommand): void {
    onSelectModel(choice);
    setIsOpen(false);
  }

  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger
        child={({ props }) => (
          <Button
            variant="ghost"
            size="xs"
            testid="model-select-trigger"
            {...props}
            type="button"
            aria-label={`${t('chat.selectModel')}: ${isDefault ? `${t('chat.modelDefaultBadge')} ` : ''}${label}`}
            className={mergeClasses(
              'min-w-none max-w-sidebar-secondary shrink justify-start text-muted-foreground',
              className,
            )}
          >
            {isLoading ? (
              <>
                <span className="size-icon-xs shrink-0 animate-pulse rounded-full bg-muted" />
                <span
                  data-testid="model-select-loading-skeleton"
                  className="h-icon-2xs w-icon-hero animate-pulse rounded-sm bg-muted"
                />
              </>
            ) : (
              <>
                {showModelIcon &&
                  (provider ? (
                    <ProviderBrandIcon provider={provider} modelId={modelId} />
                  ) : (
                    <Bot className="text-primary" />
                  ))}
                {isDefault && (
                  <span
                    data-testid="model-default-badge"
                    className="shrink-0 rounded-sm bg-muted px-stack text-2xs"
                  >
                    {t('chat.modelDefaultBadge')}
                  </span>
                )}{' '}
                <span className="truncate">{label}</span>
              </>
            )}
            <ChevronDown aria-hidden className="text-muted-foreground" />
          </Button>
        )}
      />
      <PopoverContent
        side="top"
        align="start"
        sideOffset={8}
        aria-label={t('chat.selectModel')}
        testid="model-select-menu"
        className="w-drawer-inset max-w-dialog-viewport overflow-hidden p-0"
      >
        <Command
          label={t('chat.selectModel')}
          filter={(_, query, keywords = []) => defaultFilter(keywords.join(' '), query)}
        >
          <Command.Input
            value={search}
            onValueChange={setSearch}
            data-testid="model-select-search-input"
            placeholder={t('chat.modelSelectorSearchPlaceholder')}
            className="h-control-lg w-full border-border-subtle border-b bg-transparent px-card-compact text-sm outline-none"
          />
          <ModelList menu={menu} primaries={primaries} primariesError={primariesError} onPick={pick} />
        </Command>
        <button
          type="button"
          data-testid="manage-models-link"
          onClick={() => {
            setIsOpen(false);
            window.location.hash = spaceMemoryTabHref('models');
          }}
          className="flex w-full items-center justify-between border-border-subtle border-t px-card-compact py-card-pad-sm text-muted-foreground text-xs outline-none transition-colors hover:bg-muted/subtle hover:text-foreground focus-visible:bg-muted/subtle focus-visible:text-foreground"
        >
          {texts.manageModels}
          <span aria-hidden>↗</span>
        </button>
      </PopoverContent>
    </Popover>
  );
});
