/*
 * Draws the button that names a conversation's model and the menu that opens from it to choose
 * another. The props are condensed into one menu description, which feeds both the button and the
 * list. A choice goes up through onSelectModel and isn't stored here, so the button changes only
 * when new props arrive. What is kept here is whether the menu is open, how often it has opened
 * and the search text.
 */
import { Bot, ChevronDown } from 'lucide-react';
import { memo, useMemo, useState } from 'react';
import { Button } from '../design/button';
import { useWritingOn } from '../design/leaving_layer';
import { mergeClasses } from '../design/merge_classes';
import { pageArea } from '../design/page_area';
import { Popover, PopoverContent, PopoverTrigger } from '../design/popover';
import { spaceMemoryTabHref } from '../navigation/route_hash';
import type { ModelChoiceCommand } from '../stores/model_choice_store';
import { useMessages } from '../texts/message_formatter';
import { ModelLabel } from './model_label';
import { describeModelMenu, type ModelMenuInputs } from './model_menu';
import { ModelMenuList } from './model_menu_list';
import { useModelTexts } from './model_texts';
import { ProviderBrandIcon } from './provider_brand_icon';

interface ComposerModelSelectProps extends ModelMenuInputs {
  /**
   * Concerns the button alone and is on when left out.
   */
  showModelIcon?: boolean;
  className?: string;
  onSelectModel(choice: ModelChoiceCommand): void;
  /** Has the user write on after a choice. */
  writeOn?(): void;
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
  writeOn,
}: ComposerModelSelectProps) {
  const t = useMessages();
  const texts = useModelTexts();
  const [isOpen, setIsOpen] = useState(false);
  /** A menu that opens while it is still leaving begins anew, too. */
  const [openings, setOpenings] = useState(0);
  /** The latest search is still there when the menu opens again. */
  const [search, setSearch] = useState('');
  // Only pick notes a choice. Closing the menu in another way, or leaving by the link to the
  // models, doesn't count as one.
  const { noteChoice, onCloseAutoFocus } = useWritingOn(writeOn);
  // The inputs are gathered inside the callback, so that the memo depends on each of them and not
  // on an object that is new with every render. An input added to the object has to be added to
  // the list below as well, or the menu would go on showing its old value.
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
  const { label, provider, modelId, isDefault, isLoading, isGone } = menu.button;

  // The choice is noted before the menu is told to close, so that the note is already there when
  // onCloseAutoFocus runs.
  function pick(choice: ModelChoiceCommand): void {
    onSelectModel(choice);
    noteChoice();
    setIsOpen(false);
  }

  // The button's aria-label takes the place of its content for screen readers, so it repeats the
  // default badge and the note that a model is unavailable. It stands after the spread props and
  // wins over a label among them, as does the class name.
  return (
    <Popover
      open={isOpen}
      onOpenChange={(opens) => {
        setIsOpen(opens);
        // The count is the key of the menu's content, so each opening mounts it afresh: the first
        // takes it from 0 to 1, the next to 2. Closing leaves it alone, since a new key would
        // replace the content while it is still leaving. The search text lives outside the content
        // and so outlasts this.
        if (opens) setOpenings(openings + 1);
      }}
    >
      <PopoverTrigger
        child={({ props }) => (
          <Button
            variant="ghost"
            size="xs"
            testid="model-select-trigger"
            {...props}
            aria-label={`${t('chat.selectModel')}: ${isDefault ? `${t('chat.modelDefaultBadge')} ` : ''}${label}${isGone ? ` (${texts.unavailable})` : ''}`}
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
                <ModelLabel label={label} />
                {isGone && (
                  <span className="shrink-0 text-2xs text-warning-foreground-aa">{texts.unavailable}</span>
                )}
              </>
            )}
            <ChevronDown aria-hidden className="text-muted-foreground" />
          </Button>
        )}
      />
      <PopoverContent
        key={openings}
        side="top"
        align="start"
        sideOffset={8}
        collisionBoundary={pageArea()}
        aria-label={t('chat.selectModel')}
        testid="model-select-menu"
        onCloseAutoFocus={onCloseAutoFocus}
        className="w-drawer-inset max-w-dialog-viewport overflow-hidden p-0"
      >
        <ModelMenuList
          menu={menu}
          search={search}
          onSearch={setSearch}
          primaries={primaries}
          primariesError={primariesError}
          onPick={pick}
        />
        <button
          type="button"
          data-testid="manage-models-link"
          onClick={() => {
            // The menu is closed by hand, because a new hash changes the route without loading the
            // page, and this component may stay mounted.
            setIsOpen(false);
            window.location.hash = spaceMemoryTabHref('models');
          }}
          className="flex w-full items-center justify-between border-border-subtle border-t px-card-compact py-card-pad-sm text-muted-foreground text-xs outline-none transition-colors hover:bg-muted/subtle hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset"
        >
          {texts.manageModels}
          <span aria-hidden>↗</span>
        </button>
      </PopoverContent>
    </Popover>
  );
});
