/*
 * Shows the model settings of one category at a time: the default choice on top, the model groups
 * below, and a dialog with candidates that can be dragged onto the groups. The category picked
 * here selects an editor, whose store supplies the groups, the settings record and the save status
 * that are drawn; the child components get the same editor and change the settings through it.
 * Whether the dialog is open and whether a drag is under way is held in the card, since the dialog
 * and the groups behind it both depend on it.
 */
import { useStore } from '@nanostores/react';
import { CircleAlert, ExternalLink, LoaderCircle, Plus } from 'lucide-react';
import { useState } from 'react';
import type { ModelGroup } from '../../shared/api/category_settings';
import { MODEL_CATEGORIES, type ModelCategory } from '../../shared/api/model_records';
import { Button } from '../design/button';
import { Card } from '../design/card';
import { IconButton } from '../design/icon_button';
import { LoadingLine } from '../design/loading_line';
import { SavedMark } from '../design/message_lines';
import { isRepeatedClick } from '../design/repeated_click';
import { daemonStatus } from '../stores/daemon_status_store';
import { firePageEvent, pageEvents } from '../stores/page_events';
import { useMessages } from '../texts/message_formatter';
import { AudioChoice } from './audio_choice';
import { CandidateDialog } from './candidate_dialog';
import { findSupplyGap, listCandidates, listUndeclaredImageModels } from './candidate_pool';
import type { CategoryState } from './category_store';
import { CategoryTabs } from './category_tabs';
import { DefaultChoice } from './default_choice';
import { NoGroupsNotice, ObstacleNotice, SupplyGapNotice } from './empty_supply';
import { ImagePreferences } from './image_preferences';
import { ModelGroupCard } from './model_group_card';
import { useModelsTexts } from './models_texts';
import { useCategoryEditor } from './use_category_editor';

const goToProviders = () => firePageEvent(pageEvents, 'tessarin:navigate-settings-tab', { tab: 'providers' });

/**
 * The outer span is drawn for any status, so its padding stays when no mark shows.
 */
function SaveStatus({ status }: { status: CategoryState['saveStatus'] }) {
  const t = useMessages();
  const look = 'flex items-center gap-control-tight text-muted-foreground text-xs';
  return (
    <span className="px-item-gap">
      {status === 'saving' && (
        <span data-testid="auto-saving-indicator" className={look}>
          <LoaderCircle aria-hidden className="size-icon-2xs animate-spin" />
          {t('settings.space.autoSaving')}
        </span>
      )}
      {status === 'saved' && (
        <SavedMark testid="auto-saved-indicator">{t('settings.space.autoSaved')}</SavedMark>
      )}
      {status === 'error' && (
        <CircleAlert
          data-testid="auto-save-error-indicator"
          aria-label={t('settings.space.saveSettingsFailed')}
          className="size-icon-xs text-destructive-text"
        />
      )}
    </span>
  );
}

/**
 * Lists stored groups that lack part of their model identity, which is why the provider, model and
 * protocol may be empty here.
 */
function UnresolvedGroups({ entries }: { entries: readonly ModelGroup[] }) {
  const texts = useModelsTexts();
  if (entries.length === 0) return null;
  return (
    <div
      data-testid="unresolved-model-groups"
      className="flex flex-col gap-item-gap-xs rounded-lg border border-warning/dim bg-warning/wash p-card-compact text-xs"
    >
      <h4 className="font-semibold">{texts.unresolvedTitle(entries.length)}</h4>
      <ul>
        {entries.map(({ id, name, providerInstanceId, modelId, wireProtocol }) => {
          // A group without a name and model but with provider 'p' reads 'p/' followed by the text
          // for an unknown model.
          const label =
            name?.trim() || `${providerInstanceId || texts.unknownInstance}/${modelId || texts.unknownModel}`;
          // A missing protocol is named first, even if the provider or model is missing as well.
          const missing = wireProtocol ? texts.missingIdentity : texts.missingProtocol;
          return <li key={id ?? label}>{texts.unresolvedLine(label, missing)}</li>;
        })}
      </ul>
      <p className="text-muted-foreground">{texts.unresolvedHint}</p>
    </div>
  );
}

interface SpaceModelsCardProps {
  /**
   * Not only for the start: a later change of this prop replaces what the user has picked.
   */
  initialCategory?: ModelCategory;
  /** Those that the card offers; all by default. */
  visibleCategories?: readonly ModelCategory[];
  onNavigateToProviders?: () => void;
}

/** The models of the space, by what they are for. */
export function SpaceModelsCard({
  initialCategory = 'text',
  visibleCategories = MODEL_CATEGORIES,
  onNavigateToProviders = goToProviders,
}: SpaceModelsCardProps) {
  const t = useMessages();
  const texts = useModelsTexts();
  // Filtering the full list keeps its order, whatever the order in which the caller names the
  // categories.
  const visible = MODEL_CATEGORIES.filter((category) => visibleCategories.includes(category));
  // The prop is stored beside the pick to tell when it changes. With 'text' given and 'image'
  // picked, a render with 'text' keeps 'image', while one with 'audio' moves to 'audio'.
  const [choice, setChoice] = useState({ initialCategory, category: initialCategory });
  // Setting state during render makes React render again before the children are drawn, so the old
  // category doesn't flash. Without the condition this would loop.
  if (choice.initialCategory !== initialCategory) setChoice({ initialCategory, category: initialCategory });
  // A pick that is no longer offered gives way to the first visible category, and to 'text' if
  // none is visible.
  const category = visible.includes(choice.category) ? choice.category : (visible[0] ?? 'text');

  const editor = useCategoryEditor(category);
  const state = useStore(editor.state);
  const status = useStore(daemonStatus);
  // A status that isn't known yet counts as connected, so the card doesn't start out locked.
  const isConnected = !status || status.state === 'connected';
  const [isBrowsing, setBrowsing] = useState(false);
  // Reported by the dialog; it marks the groups as places to drop and opens the panel to the
  // pointer.
  const [isDragging, setDragging] = useState(false);
  const { groups, record, isLoading } = state;
  // Without a record nothing has been read that an edit could build on.
  const canEdit = isConnected && record !== null;
  // True only for the first read; a reload with a record at hand keeps the content in view.
  const isUnread = isLoading && !record;
  // Before the first read the lists are still empty, which would look like a lack of models.
  const gap = isUnread ? null : findSupplyGap(state, state.hasReadFailed);
  const providersLabel = t('settings.space.goToProvidersAction');
  const gapNotice = gap && (
    <SupplyGapNotice
      gap={gap}
      isImage={category === 'image'}
      undeclaredImageModels={listUndeclaredImageModels(state)}
      onNavigateToProviders={onNavigateToProviders}
      onRetry={() => editor.load({ isFresh: true })}
    />
  );

  // The order of the cases matters. Existing groups stay in view even if there is a gap, and only
  // a failed catalog is mentioned above them. Without groups, a gap explains the emptiness and
  // comes before the loading line; the invitation to create a group needs a record, since only
  // then is it known that there are none.
  const lowerPanel = () => {
    if (groups.length > 0) {
      return (
        <div data-testid="model-groups-drop-panel" className="flex flex-col gap-card-gap">
          {gap === 'catalog_failed' && gapNotice}
          <UnresolvedGroups entries={state.unresolvedPrimaries} />
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,320px),1fr))] gap-card-gap">
            {groups.map((group) => (
              <ModelGroupCard
                key={group.id}
                group={group}
                editor={editor}
                isConnected={isConnected}
                isDropPlace={isDragging}
              />
            ))}
          </ul>
        </div>
      );
    }
    if (gapNotice) return gapNotice;
    if (isUnread) return <LoadingLine>{t('common.loading')}</LoadingLine>;
    if (!record) return null;
    return (
      <>
        <UnresolvedGroups entries={state.unresolvedPrimaries} />
        <NoGroupsNotice editor={editor} canEdit={canEdit} onBrowse={() => setBrowsing(true)} />
      </>
    );
  };

  return (
    <Card variant="muted-line" data-testid="card-space-models">
      <div className="flex flex-wrap items-center gap-item-gap border-border-subtle border-b px-card-compact py-card-pad-sm">
        {visible.length > 1 ? (
          <CategoryTabs
            categories={visible}
            active={category}
            onPick={(picked) => {
              // Keeps the current prop value, or the next render would take the pick for outdated
              // and reset it.
              setChoice({ initialCategory, category: picked });
              // The dialog works on the editor of the category being left.
              setBrowsing(false);
            }}
          />
        ) : (
          <h3 data-testid="capability-surface-summary" className="font-semibold text-sm">
            {!record ? t('settings.space.modelScopeTabGroups') : texts.modelGroups(groups.length)}
          </h3>
        )}
        <div className="ml-auto flex items-center gap-stack">
          <SaveStatus status={state.saveStatus} />
          <Button
            variant="ghost"
            size="sm"
            testid="btn-open-candidate-models"
            onClick={() => setBrowsing(true)}
          >
            {isUnread || state.hasReadFailed
              ? t('settings.space.candidatePoolTitle')
              : texts.availableModels(listCandidates(state, category).length)}
          </Button>
          <IconButton
            variant="ghost"
            size="icon-sm"
            testid="configure-providers-btn"
            tip={providersLabel}
            onClick={onNavigateToProviders}
          >
            <ExternalLink aria-hidden />
          </IconButton>
          <Button
            variant="outline"
            size="sm"
            testid="create-model-group-btn"
            disabled={!canEdit}
            onClick={(event) => isRepeatedClick(event) || editor.createDraftGroup()}
          >
            <Plus aria-hidden />
            {t('settings.space.newModelGroup')}
          </Button>
        </div>
      </div>
      <div
        data-testid="model-scope-panel-models"
        // The dialog from which a model is dragged takes the pointer from everything behind it.
        className={isDragging ? 'pointer-events-auto' : undefined}
      >
        <div className="border-border-subtle border-b px-panel py-card-compact">
          {category === 'audio' ? (
            <AudioChoice editor={editor} isConnected={isConnected} />
          ) : (
            <DefaultChoice editor={editor} isConnected={isConnected} />
          )}
          <ObstacleNotice editor={editor} />
          {category === 'image' && <ImagePreferences />}
        </div>
        <div className="flex flex-col gap-card-gap bg-background/half p-panel">{lowerPanel()}</div>
      </div>
      {isBrowsing && (
        <CandidateDialog
          editor={editor}
          isConnected={isConnected}
          onClose={() => setBrowsing(false)}
          onDraggingChange={setDragging}
        />
      )}
    </Card>
  );
}

/** The same card for the search category alone. */
export function SearchModelsCard(props: Pick<SpaceModelsCardProps, 'onNavigateToProviders'>) {
  // The single category leaves nothing to switch, so a heading takes the place of the tabs. The
  // props type admits only the navigation callback, so the spread can't replace the category.
  return <SpaceModelsCard initialCategory="search" visibleCategories={['search']} {...props} />;
}
