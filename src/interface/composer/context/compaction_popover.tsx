/*
 * Lets the user choose how to compact the conversation, name a subject to keep, and start the run.
 * The trigger and the panel share one state, held by the context actions: the controls write to
 * it, and the compact action reads the strategy and focus from it when the button is pressed. The
 * usage line comes from the preview's figures instead, and follows them as they change.
 */
import { useStore } from '@nanostores/react';
import { Archive, LoaderCircle } from 'lucide-react';
import { memo, useId } from 'react';
import { CONTEXT_COMPACT_STRATEGIES } from '../../data/context_strategy';
import { Button } from '../../design/button';
import { Input } from '../../design/input';
import { mergeClasses } from '../../design/merge_classes';
import { pageArea } from '../../design/page_area';
import { Popover, PopoverContent, PopoverTrigger } from '../../design/popover';
import { useUnsavedWork } from '../../design/use_unsaved_work';
import { formatCount } from '../../texts/formats';
import { useMessages } from '../../texts/message_formatter';
import { type ContextActions, compactStrategyKeys } from './context_actions';
import type { ContextPreview } from './context_preview';
import { describeContextUsage } from './context_usage';

/**
 * Subscribes to the preview's figures here and not in the outer component, so new figures redraw
 * the panel and leave the trigger alone.
 */
function CompactionPanel({ actions, preview, hasSession }: CompactionPopoverProps) {
  const t = useMessages();
  // Ties the label to its input with an id that stays unique if the popover is mounted more than
  // once.
  const focusId = useId();
  // Strategy and focus live in the shared state and not in the panel, so closing the popover keeps
  // what was chosen and typed. A successful run empties the focus but leaves the strategy.
  const { strategy, focus, isCompacting } = useStore(actions.state);
  // The ratio serves only as a test here: it is null when the capacity is unknown or 0, or when
  // the used count is unknown or negative. In those cases the panel says that the usage is unknown
  // and prints no numbers.
  const { ratio, used, capacity } = describeContextUsage(useStore(preview.stats));
  return (
    <div className="grid gap-item-gap">
      <p className="flex flex-wrap items-baseline justify-between gap-x-item-gap whitespace-nowrap font-medium">
        {t('settings.space.sessionCompactTitle')}
        <span className="font-normal text-2xs text-muted-foreground tabular-nums">
          {ratio === null
            ? t('settings.space.sessionCompactUnknown')
            : t('settings.space.sessionCompactUsage', {
                used: formatCount(used),
                capacity: formatCount(capacity),
              })}
        </span>
      </p>
      <fieldset className="grid gap-stack">
        <legend className="mb-stack text-muted-foreground text-xs">
          {t('settings.space.sessionCompactStrategy')}
        </legend>
        <div className="grid grid-cols-2 gap-stack">
          {CONTEXT_COMPACT_STRATEGIES.map((id) => {
            // The button shows the name without a closing remark in parentheses, so "Name
            // (detail)" is drawn as "Name". The full name stays in the title, where the user can
            // still read it.
            const name = t(compactStrategyKeys[id]);
            return (
              <Button
                key={id}
                size="xs"
                variant="outline"
                title={name}
                testid={`session-compact-strategy-${id}`}
                aria-pressed={id === strategy}
                onClick={() => actions.change({ strategy: id })}
                className={mergeClasses(
                  'min-w-none shadow-none',
                  id === strategy && 'border-accent-border bg-accent text-accent-foreground hover:bg-accent',
                )}
              >
                <span className="truncate">{name.replace(/\s*\([^)]*\)\s*$/, '')}</span>
              </Button>
            );
          })}
        </div>
      </fieldset>
      <label htmlFor={focusId} className="text-muted-foreground text-xs">
        {t('settings.space.sessionCompactFocus')}
      </label>
      <Input
        id={focusId}
        size="xs"
        value={focus}
        onValueChange={(text) => actions.change({ focus: text })}
        disabled={isCompacting}
        placeholder={t('settings.space.sessionCompactFocusPlaceholder')}
        data-testid="session-compact-focus"
      />
      <Button
        size="sm"
        testid="session-compact-run"
        disabled={isCompacting || !hasSession}
        onClick={actions.compact}
        className="w-full"
      >
        {isCompacting && <LoaderCircle aria-hidden className="animate-spin" />}
        {t('settings.space.sessionCompactRun')}
      </Button>
    </div>
  );
}

interface CompactionPopoverProps {
  actions: ContextActions;
  preview: ContextPreview;
  /**
   * Disables the run button when false. The compact action checks the session again on its own and
   * reports a missing one.
   */
  hasSession: boolean;
}

/** Shrinks what the model is told of the conversation. */
export const CompactionPopover = memo(function CompactionPopover(props: CompactionPopoverProps) {
  const t = useMessages();
  const { actions } = props;
  // The focus is read out here too, because the check for unsaved work must go on while the panel
  // is closed.
  const { isCompactOpen, focus } = useStore(actions.state);
  const title = t('settings.space.sessionCompactTitle');
  // Typed focus text counts as unsaved work, even when the popover is closed. Blanks alone do not
  // count, and neither does a changed strategy.
  useUnsavedWork({ getName: () => title, hasChanges: () => focus.trim() !== '' });
  return (
    <Popover open={isCompactOpen} onOpenChange={(isOpen) => actions.change({ isCompactOpen: isOpen })}>
      <PopoverTrigger
        child={({ props: trigger }) => (
          <Button
            size="icon-xs"
            variant="ghost"
            testid="session-compact-trigger"
            {...trigger}
            title={title}
            aria-label={title}
            className="text-muted-foreground"
          >
            <Archive aria-hidden />
          </Button>
        )}
      />
      <PopoverContent
        side="top"
        align="start"
        sideOffset={8}
        collisionBoundary={pageArea()}
        aria-label={title}
        testid="session-compact-popover"
        className="w-citation-popover"
      >
        <CompactionPanel {...props} />
      </PopoverContent>
    </Popover>
  );
});
