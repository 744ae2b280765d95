/*
 * Draws the pipeline as an ordered list in which each scheme can be switched on or off, tuned and
 * moved. Moving works by dragging one entry onto another or by the up and down buttons; both end
 * in the editor, whose new pipeline comes back as a prop and redraws the list. The only state kept
 * here is the drag: which scheme is being dragged and which one the pointer entered last. Names
 * and fields come from the scheme table, looked up by scheme id.
 */
import { ChevronDown, ChevronUp, GripVertical } from 'lucide-react';
import { type DragEvent, useState } from 'react';
import type { ContextScheme, ContextSchemeId, ContextSchemeOf } from '../../../shared/api/context_strategy';
import { Badge } from '../../design/badge';
import { Switch } from '../../design/switch';
import { useMessages } from '../../texts/message_formatter';
import { ModeButtons } from '../mode_buttons';
import { Foldout } from './foldout';
import type { StrategyEditor } from './strategy_editor';
import { SCHEMES } from './tuning_fields';
import { TuningGrid } from './tuning_grid';

/**
 * The type parameter lets a component ask for one kind of scheme; without it, any scheme is
 * accepted.
 */
interface SchemeProps<Scheme extends ContextScheme = ContextScheme> {
  scheme: Scheme;
  editor: StrategyEditor;
  disabled: boolean;
}

/**
 * Accepts only the handoff scheme, because it reads that scheme's summary policy. The list renders
 * it after checking the scheme id, which also narrows the type.
 */
function HandoffPolicy({
  scheme,
  editor,
}: Pick<SchemeProps<ContextSchemeOf<'handoff'>>, 'scheme' | 'editor'>) {
  const t = useMessages();
  return (
    <ModeButtons
      label={t('settings.space.ctxSummaryPolicy')}
      options={[
        {
          value: 'fast_then_same',
          label: t('settings.space.ctxPolicyFastSame'),
          testid: 'handoff-policy-fast_then_same',
        },
        {
          value: 'same_then_fast',
          label: t('settings.space.ctxPolicySameFast'),
          testid: 'handoff-policy-same_then_fast',
        },
      ]}
      value={scheme.summaryModelPolicy}
      onChange={(summaryModelPolicy) => editor.changeScheme('handoff', { summaryModelPolicy })}
    />
  );
}

interface MoveButtonProps {
  direction: 'up' | 'down';
  schemeId: ContextSchemeId;
  /**
   * True for the first entry's up button and the last entry's down button; a pipeline with one
   * entry has both.
   */
  isBoundary: boolean;
  editor: StrategyEditor;
}

/**
 * A boundary button stays in place but is dimmed, leaves the tab order and ignores the pointer.
 * The aria attribute alone doesn't stop a click; should one still arrive, the editor finds no
 * neighbour at that index and does nothing.
 */
function MoveButton({ direction, schemeId, isBoundary, editor }: MoveButtonProps) {
  const t = useMessages();
  // Includes the scheme's name, since otherwise the move buttons of all entries would sound the
  // same to a screen reader.
  const label = `${t(direction === 'up' ? 'settings.space.contextMoveUp' : 'settings.space.contextMoveDown')}: ${t(SCHEMES[schemeId].nameKey)}`;
  // Needs the capital letter: JSX would take a lowercase name for an HTML tag.
  const Icon = direction === 'up' ? ChevronUp : ChevronDown;
  return (
    <button
      type="button"
      data-testid={`pipeline-move-${direction}-${schemeId}`}
      aria-label={label}
      title={label}
      aria-disabled={isBoundary}
      data-boundary={isBoundary}
      tabIndex={isBoundary ? -1 : undefined}
      onClick={() => editor.moveBy(schemeId, direction === 'up' ? -1 : 1)}
      className="flex size-icon-lg items-center justify-center rounded-md text-muted-foreground outline-none transition-colors hover:bg-muted/emphasis hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring aria-disabled:pointer-events-none aria-disabled:opacity-dim"
    >
      <Icon aria-hidden className="size-icon-xs" />
    </button>
  );
}

interface PipelineListProps {
  pipeline: readonly ContextScheme[];
  editor: StrategyEditor;
  disabled: boolean;
}

/** The schemes in the order in which they run. */
export function PipelineList({ pipeline, editor, disabled }: PipelineListProps) {
  const t = useMessages();
  // Set only by a drag that began on a handle of this list. While it is null, drags from
  // elsewhere, such as files or selected text, are neither accepted nor highlighted.
  const [sourceId, setSourceId] = useState<ContextSchemeId | null>(null);
  // The entry that the pointer entered last. It may be the dragged entry itself, which is then
  // left out of the highlighting.
  const [targetId, setTargetId] = useState<ContextSchemeId | null>(null);
  // Runs on a drop and again when the drag ends, which also covers a cancelled drag. A second run
  // changes nothing.
  const endDrag = () => {
    setSourceId(null);
    setTargetId(null);
  };
  // On entering too, and on the way between two places: the browser judges a drop by the pointer's last step but one.
  const allowDrop = (event: DragEvent) => {
    // Leaves the browser's default in place for foreign drags, which means that the list refuses
    // them.
    if (!sourceId) return;
    // Browsers refuse a drop unless the default action of these events is cancelled.
    event.preventDefault();
    // Has to agree with the effect allowed at the start of the drag, or the browser won't drop.
    event.dataTransfer.dropEffect = 'move';
  };

  return (
    <ol
      data-testid="compaction-pipeline-accordion"
      className="flex flex-col gap-item-gap"
      onDragEnter={allowDrop}
      onDragOver={allowDrop}
    >
      {pipeline.map((scheme, index) => {
        const { schemeId } = scheme;
        const { nameKey, badgeKey, fields } = SCHEMES[schemeId];
        // The key is the scheme id, not the index, so an opened entry stays open and keeps its
        // fields when it moves to another place.
        return (
          <Foldout
            key={schemeId}
            data-testid={`pipeline-item-${schemeId}`}
            data-dragover={targetId === schemeId && sourceId !== schemeId}
            onDragEnter={() => setTargetId(sourceId && schemeId)}
            onDrop={(event) => {
              // Keeps the browser from handling the dropped text itself, for example by navigating
              // to it.
              event.preventDefault();
              // Dropping an entry on itself would only count as an edit without moving anything,
              // so it is passed over.
              if (sourceId && sourceId !== schemeId) editor.moveTo(sourceId, schemeId);
              endDrag();
            }}
            triggerTestId={`pipeline-trigger-${schemeId}`}
            title={
              <>
                <span className="truncate font-medium">{t(nameKey)}</span>
                <Badge variant="secondary" size="2xs" className="max-sm:hidden">
                  {t(badgeKey)}
                </Badge>
              </>
            }
            before={
              <>
                <button
                  type="button"
                  draggable
                  tabIndex={-1}
                  data-testid={`pipeline-drag-${schemeId}`}
                  aria-label={`${t('settings.space.ctxDragHandle')}: ${t(nameKey)}`}
                  title={t('settings.space.ctxDragHandle')}
                  onDragStart={(event) => {
                    // Some browsers start a drag only if it carries data. The drop handler doesn't
                    // read it back; it relies on the state set below.
                    event.dataTransfer.setData('text/plain', schemeId);
                    event.dataTransfer.effectAllowed = 'move';
                    setSourceId(schemeId);
                  }}
                  onDragEnd={endDrag}
                  className="cursor-grab rounded-sm text-muted-foreground/emphasis hover:text-foreground"
                >
                  <GripVertical aria-hidden className="size-icon-xs" />
                </button>
                <span
                  data-testid={`pipeline-priority-${schemeId}`}
                  className="w-icon-lg text-center font-mono text-muted-foreground text-xs"
                >
                  #{index + 1}
                </span>
                <MoveButton direction="up" schemeId={schemeId} isBoundary={index === 0} editor={editor} />
                <MoveButton
                  direction="down"
                  schemeId={schemeId}
                  isBoundary={index === pipeline.length - 1}
                  editor={editor}
                />
              </>
            }
            after={
              <Switch
                size="sm"
                testid={`pipeline-toggle-${schemeId}`}
                aria-label={t(nameKey)}
                checked={scheme.enabled}
                disabled={disabled}
                onCheckedChange={(enabled) => editor.changeScheme(schemeId, { enabled })}
              />
            }
          >
            {scheme.schemeId === 'handoff' && <HandoffPolicy scheme={scheme} editor={editor} />}
            <TuningGrid
              owner={scheme}
              fields={fields}
              disabled={disabled}
              onChange={(changes) => editor.changeScheme(schemeId, changes)}
            />
          </Foldout>
        );
      })}
    </ol>
  );
}
