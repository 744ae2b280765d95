/*
 * Holds the notices that stand in for, or explain, missing choices in a category.
 * `SupplyGapNotice` receives its gap and callbacks from the parent and offers either a retry or a
 * way to the providers. `ObstacleNotice` and `NoGroupsNotice` instead subscribe to the editor's
 * store and derive their content from it, so they follow changes in the supply without new props.
 */
import { useStore } from '@nanostores/react';
import { PackageOpen, Plus } from 'lucide-react';
import { Button } from '../design/button';
import { RetryLine } from '../design/message_lines';
import { useMessages } from '../texts/message_formatter';
import { listCandidates, listObstacles, type SupplyGap } from './candidate_pool';
import type { CategoryEditor } from './category_editor';
import { useModelsTexts } from './models_texts';

/**
 * `catalog_failed` has no entry, because `SupplyGapNotice` returns before it looks anything up
 * here. Another kind of gap needs a text here or an early return of its own.
 */
const GAP_KEYS = {
  entire_space_no_models: 'settings.space.emptyStateEntireSpaceNoModels',
  current_category_no_models: 'settings.space.emptyStateCurrentCategoryNoModels',
} as const;

interface SupplyGapNoticeProps {
  gap: SupplyGap;
  /**
   * Turns on the image wording and the hint about undeclared models.
   */
  isImage: boolean;
  /** The ids of those that seem to make images. */
  undeclaredImageModels: readonly string[];
  /**
   * Called by the button in both of its wordings; only the label and the test id differ.
   */
  onNavigateToProviders: () => void;
  /**
   * Used only when the catalog failed to load.
   */
  onRetry: () => void;
}

/** There is nothing to choose from. */
export function SupplyGapNotice({
  gap,
  isImage,
  undeclaredImageModels,
  onNavigateToProviders,
  onRetry,
}: SupplyGapNoticeProps) {
  const t = useMessages();
  // Must come before the `GAP_KEYS` lookup below. A failed load says nothing about which models
  // exist, so this branch offers a retry instead of a trip to the providers.
  if (gap === 'catalog_failed') {
    return (
      <RetryLine
        testid="category-candidate-pool-empty"
        message={t('settings.space.emptyStateCatalogFailed')}
        onRetry={onRetry}
      />
    );
  }
  // Depends on the category and the gap, not on whether `undeclaredImageModels` has entries. The
  // hint has its own condition: for images with the gap `entire_space_no_models`, the general text
  // and button appear, yet a non-empty list still adds the hint with its count and names.
  const isUndeclared = isImage && gap === 'current_category_no_models';
  return (
    <div
      data-testid="category-candidate-pool-empty"
      className="flex flex-col items-center gap-card-gap px-panel py-empty-y text-center"
    >
      <PackageOpen aria-hidden strokeWidth={1.5} className="size-icon-xl text-muted-foreground" />
      <p className="max-w-prose text-balance text-muted-foreground text-sm">
        {t(isUndeclared ? 'settings.space.candidatePoolEmptyImage' : GAP_KEYS[gap])}
      </p>
      {isImage && undeclaredImageModels.length > 0 && (
        <p
          data-testid="undeclared-image-models-hint"
          className="wrap-anywhere max-w-prose text-muted-foreground text-xs"
        >
          {t('settings.space.candidatePoolUndeclaredImageHint', {
            count: undeclaredImageModels.length,
            names: undeclaredImageModels.join(', '),
          })}
        </p>
      )}
      <Button
        variant="outline"
        size="sm"
        testid={isUndeclared ? 'declare-image-category-btn' : 'empty-state-primary-action'}
        onClick={onNavigateToProviders}
      >
        {t(isUndeclared ? 'settings.space.declareImageCategoryAction' : 'settings.space.goToProvidersAction')}
      </Button>
    </div>
  );
}

/** Why none of the models that are there can be chosen. */
export function ObstacleNotice({ editor }: { editor: CategoryEditor }) {
  const texts = useModelsTexts();
  // Pairs of a reason and the models it applies to. The reason is the React key below, so each may
  // occur only once.
  const obstacles = listObstacles(useStore(editor.state), editor.category);
  // Avoids an empty list element, with its margin, when nothing stands in the way.
  if (obstacles.length === 0) return null;
  return (
    <ul data-testid="unavailable-models-notice" className="mt-card-gap text-warning-foreground-aa text-xs">
      {obstacles.map(([reason, modelIds]) => (
        <li key={reason} className="wrap-anywhere">
          {texts.notUsable(modelIds)}
          {reason}
        </li>
      ))}
    </ul>
  );
}

interface NoGroupsNoticeProps {
  editor: CategoryEditor;
  /**
   * Blocks only the creation of a group; browsing the models stays possible.
   */
  canEdit: boolean;
  onBrowse: () => void;
}

/** Groups are for those who want them. */
export function NoGroupsNotice({ editor, canEdit, onBrowse }: NoGroupsNoticeProps) {
  const t = useMessages();
  const texts = useModelsTexts();
  // The subscription keeps the number of candidates in the hint up to date.
  const state = useStore(editor.state);
  // `createDraftGroup` is handed to the button as a bare function, so it must work without `this`.
  return (
    <div
      data-testid="primaries-empty-notice"
      className="flex flex-col items-center gap-item-gap px-panel py-empty-y text-center"
    >
      <p className="max-w-prose text-balance text-sm">{t('settings.space.primariesEmptyNotice')}</p>
      <p className="max-w-prose text-balance text-muted-foreground text-xs">
        {texts.availableHint(listCandidates(state, editor.category).length)}
      </p>
      <div className="mt-item-gap flex gap-item-gap">
        <Button
          variant="outline"
          size="sm"
          testid="primaries-empty-create-group"
          disabled={!canEdit}
          onClick={editor.createDraftGroup}
        >
          <Plus aria-hidden />
          {t('settings.space.newModelGroup')}
        </Button>
        <Button variant="ghost" size="sm" testid="primaries-empty-browse-models" onClick={onBrowse}>
          {texts.browseModels}
        </Button>
      </div>
    </div>
  );
}
