/*
 * Shows the models that can serve the editor's category and lets the user make one the default,
 * add it to a fallback chain, or drag it onto the groups behind the dialog. The list is worked out
 * on each render from the editor's store and the capability filter, then handed to ModelPicker.
 * The picker knows rows only by id, so both the row buttons and the drag look the model up again
 * in the options. CandidateActions sends its changes to the editor, whose store then renders the
 * rows anew.
 */
import { useStore } from '@nanostores/react';
import { useState } from 'react';
import { Badge } from '../design/badge';
import { Button } from '../design/button';
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from '../design/dialog';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../design/dropdown_menu';
import { mergeClasses } from '../design/merge_classes';
import { ModelPicker } from '../model_choice/model_picker';
import { useMessages } from '../texts/message_formatter';
import {
  CAPABILITY_FILTERS,
  type CapabilityFilter,
  type CatalogEntry,
  listCandidates,
} from './candidate_pool';
import type { CategoryEditor } from './category_editor';
import { inferModelCategory } from './model_category';
import { listCandidateOptions, nameGroup } from './model_choices';
import { putModel } from './model_drag';
import { isDraft } from './model_groups';
import { isCompleteIdentity, isSameModel } from './model_identity';
import { useModelsTexts } from './models_texts';
import { focusSearch } from './picker_popover';

const FILTER_KEYS = {
  all: 'settings.space.capabilityAll',
  vision: 'settings.space.capabilityVision',
  tools: 'settings.space.capabilityTools',
  thinking: 'settings.space.capabilityThinking',
} as const;

interface CandidateActionsProps {
  model: CatalogEntry;
  editor: CategoryEditor;
  isConnected: boolean;
}

function CandidateActions({ model, editor, isConnected }: CandidateActionsProps) {
  const t = useMessages();
  const { groups, defaultPrimary } = useStore(editor.state);
  const suffix = `${model.providerInstanceId}-${model.modelId}`;
  const isDefault = isSameModel(model, defaultPrimary);
  // Without a connection or a complete identity both actions are disabled. Being the default
  // blocks only the first button, so the default model can still join a chain.
  const isUsable = isConnected && isCompleteIdentity(model);
  // Drafts are not offered as targets. With no groups at all, the button creates a chain from this
  // model; with drafts only, the menu is shown but disabled.
  const chains = groups.filter((group) => !isDraft(group));
  const chainLabel = t('settings.space.addToFallbackChain');
  const withModel = (use: (identity: typeof model & { wireProtocol: string }) => void) => {
    // The check also narrows the type: the editor's methods need a wireProtocol, which a catalog
    // entry may lack.
    if (isCompleteIdentity(model)) use(model);
  };
  return (
    <span className="flex shrink-0 items-center gap-control-tight">
      <Button
        variant="ghost"
        size="2xs"
        testid={`add-primary-${suffix}`}
        disabled={!isUsable || isDefault}
        onClick={() => withModel(editor.setDefaultModel)}
      >
        {t(isDefault ? 'settings.space.modelPrimaryIndicator' : 'settings.space.setAsPrimary')}
      </Button>
      {groups.length === 0 ? (
        <Button
          variant="outline"
          size="2xs"
          testid={`add-fallback-${suffix}`}
          disabled={!isUsable}
          onClick={() => withModel(editor.createChainGroup)}
        >
          {chainLabel}
        </Button>
      ) : (
        <DropdownMenu>
          <DropdownMenuTrigger
            child={({ props }) => (
              <Button
                {...props}
                variant="outline"
                size="2xs"
                testid={`add-fallback-${suffix}`}
                disabled={!isUsable || chains.length === 0}
              >
                {chainLabel}
              </Button>
            )}
          />
          <DropdownMenuContent align="end" data-testid={`fallback-menu-${suffix}`}>
            {chains.map((group) => (
              <DropdownMenuItem
                key={group.id}
                onClick={() => withModel((identity) => editor.addModelToGroup(group.id, identity))}
              >
                {nameGroup(group)}
              </DropdownMenuItem>
            ))}
          </DropdownMenuContent>
        </DropdownMenu>
      )}
    </span>
  );
}

interface CandidateDialogProps {
  editor: CategoryEditor;
  isConnected: boolean;
  onClose: () => void;
  /**
   * Hears true just after a drag has begun and false when it ends, in step with the dialog's own
   * fading.
   */
  onDraggingChange: (isDragging: boolean) => void;
}

/** The models that can serve the category now. While one is dragged, the dialog lets the groups behind it be seen. */
export function CandidateDialog({ editor, isConnected, onClose, onDraggingChange }: CandidateDialogProps) {
  const t = useMessages();
  const texts = useModelsTexts();
  const state = useStore(editor.state);
  const { category } = editor;
  // The filter buttons appear for the text category only, so for the others this stays "all",
  // which lets each model through.
  const [filter, setFilter] = useState<CapabilityFilter>('all');
  const [isDragging, setDragging] = useState(false);
  const candidates = listCandidates(state, category, filter);
  const options = listCandidateOptions(state, candidates, state.defaultPrimary, texts);
  // This looks at the whole catalog, not at the candidates, so the badge can show although no
  // candidate is listed.
  const isReady =
    category === 'image' &&
    state.catalog.some((model) => inferModelCategory(model) === 'image' && model.runtimeStatus === 'ready');
  // Both flags must change together. The local one fades the dialog, removes its overlay and lets
  // the pointer through, so that a drop can reach the groups; the other tells the parent.
  const changeDragging = (next: boolean) => {
    setDragging(next);
    onDraggingChange(next);
  };
  // The dialog is open for as long as it is rendered. A request to close only calls onClose, and
  // the parent has to stop rendering it.
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent
        data-testid="candidate-models-dialog"
        showOverlay={!isDragging}
        onOpenAutoFocus={focusSearch}
        className={mergeClasses(
          'max-w-onboarding gap-card-gap transition-opacity',
          isDragging && 'pointer-events-none opacity-faint',
        )}
      >
        <DialogHeader>
          <DialogTitle className="flex items-center gap-item-gap">
            {texts.availableModels(candidates.length)}
            {isReady && (
              <Badge variant="success" size="2xs" testid="image-runtime-ready-badge">
                {t('settings.space.runtimeReady')}
              </Badge>
            )}
          </DialogTitle>
          <DialogDescription className="sr-only">{texts.dialogHint}</DialogDescription>
        </DialogHeader>
        {category === 'text' && (
          <div className="flex gap-stack">
            {CAPABILITY_FILTERS.map((id) => (
              <Button
                key={id}
                size="xs"
                radius="full"
                variant={id === filter ? 'default' : 'outline'}
                aria-pressed={id === filter}
                testid={`capability-filter-${id}`}
                onClick={() => setFilter(id)}
              >
                {t(FILTER_KEYS[id])}
              </Button>
            ))}
          </div>
        )}
        <ModelPicker
          compactHeight
          listClassName="max-h-none"
          multiple={false}
          showThinkingEffort={false}
          showSelectionControls={false}
          className="max-h-[max(230px,100dvh-230px)] rounded-lg border border-border-subtle"
          searchPlaceholder={texts.searchModels}
          options={options}
          rowAction={({ id }) => {
            // CandidateActions needs the catalog's model, which the option found here carries. If
            // the id is no longer among the options, the row gets no buttons.
            const option = options.find((other) => other.id === id);
            return (
              option && <CandidateActions model={option.model} editor={editor} isConnected={isConnected} />
            );
          }}
          onOptionDragStart={
            isConnected
              ? (event, { id }) => {
                  const model = options.find((option) => option.id === id)?.model;
                  // Preventing the default cancels the drag. Returning before the timer is set
                  // keeps the dialog from fading for a drag that never starts.
                  if (!isCompleteIdentity(model)) return event.preventDefault();
                  // This has to run inside the handler, not in the timer below, because the
                  // browser lets drag data be written only during the dragstart event.
                  putModel(event, model);
                  // A drag ends at once when its source changes before it has begun.
                  setTimeout(() => changeDragging(true));
                }
              : undefined
          }
          onOptionDragEnd={() => changeDragging(false)}
        />
      </DialogContent>
    </Dialog>
  );
}
