/*
 * Draws the knowledge of one team as a catalogue beside the chosen document, its form and its
 * versions. One store per mounted workspace holds the state; the parts receive the store,
 * subscribe to it themselves and send clicks and typing back to its methods. The selection belongs
 * to the parent: the store reports a wish through a callback, and the new prop is handed to the
 * store again. Drafts lie outside the store, in one object for the whole module, so they survive a
 * change of team.
 */
import { useStore } from '@nanostores/react';
import { BookOpen, Plus, RotateCw, Sparkles } from 'lucide-react';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { KnowledgeDistillRun, TeamKnowledgeDoc } from '../../../shared/api/team_knowledge_records';
import type { Team } from '../../../shared/api/team_records';
import { onProjectEventChanged } from '../../data/project_activity_operations';
import * as teamOperations from '../../data/team_operations';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { EmptyState } from '../../design/empty_state';
import { handFocusTo } from '../../design/focus_handover';
import { IconButton } from '../../design/icon_button';
import { useDiscardQuestion } from '../../design/leave_question';
import { LoadingLine } from '../../design/loading_line';
import { mergeClasses } from '../../design/merge_classes';
import { ErrorLine, RetryLine } from '../../design/message_lines';
import { SearchField } from '../../design/search_field';
import { Switch } from '../../design/switch';
import { unsavedTexts } from '../../stores/unsaved_texts';
import { KnowledgeDocForm } from './knowledge_doc_form';
import { createKnowledgeStore, type KnowledgeFilter, type KnowledgeStore } from './knowledge_store';
import { useKnowledgeTexts } from './knowledge_texts';
import { KNOWLEDGE_KINDS, kindVariant, readKind, readLoadMode } from './knowledge_words';
import { UnsavedKnowledge } from './unsaved_knowledge';
import { KnowledgeVersionHistory } from './version_history';

/**
 * The parent must give a reported id back as selectedDocId, since the workspace passes on to its
 * store whatever that prop says.
 */
interface KnowledgeTabProps {
  team: Team;
  spaceId: string | null;
  selectedDocId: string | null;
  onSelectedDocIdChange(docId: string | null): void;
  onOpenGoal(goalId: string): void;
}

/**
 * "all" is no kind of its own, so it is put before the kinds here and has its own label in
 * Filters.
 */
const FILTERS: readonly KnowledgeFilter[] = ['all', ...KNOWLEDGE_KINDS];
/**
 * Limits the rows only; the heading of the runs still gives their full number.
 */
const MAX_RUNS = 6;

/**
 * Parts get the store and not its state, so each one subscribes for itself.
 */
interface PartProps {
  store: KnowledgeStore;
}

/**
 * Filters nothing itself: it shows the store's choice and reports a new one, and the catalogue
 * draws whatever documents the store then holds.
 */
function Filters({ store }: PartProps) {
  const texts = useKnowledgeTexts();
  // Renamed because the buttons below use "filter" for the one they stand for.
  const { filter: chosen, searchText, showsArchived } = useStore(store.state);
  return (
    <div className="flex gap-item-gap @max-3xl:flex-wrap @max-3xl:items-center @3xl:flex-col">
      <fieldset aria-label={texts.filters} className="flex flex-wrap gap-stack">
        {FILTERS.map((filter) => (
          <button
            key={filter}
            type="button"
            data-testid={`knowledge-filter-${filter}`}
            aria-pressed={filter === chosen}
            onClick={() => store.setFilter(filter)}
            className="h-icon-container-sm rounded-full border border-border-subtle px-card-pad-sm text-muted-foreground text-xs outline-none transition-colors hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring aria-pressed:border-transparent aria-pressed:bg-accent-soft aria-pressed:font-medium aria-pressed:text-accent-foreground"
          >
            {filter === 'all' ? texts.all : texts.kindBadges[filter]}
          </button>
        ))}
      </fieldset>
      <SearchField
        size="xs"
        className="@max-3xl:min-w-menu-sm @max-3xl:flex-1"
        testid="knowledge-search-input"
        aria-label={texts.searchLabel}
        placeholder={texts.searchPlaceholder}
        value={searchText}
        onValueChange={store.search}
      />
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is the control */}
      <label className="flex items-center justify-between gap-item-gap text-muted-foreground text-xs">
        {texts.showArchived}
        <Switch
          size="sm"
          testid="knowledge-show-archived"
          checked={showsArchived}
          onCheckedChange={store.setShowsArchived}
        />
      </label>
    </div>
  );
}

/**
 * Whether the row is current comes from the catalogue, which also knows if a new document is being
 * written. Kind and load mode pass through their readers before they pick a label, so the texts
 * are looked up only with what the readers return. A missing hit count reads as 0, and a trigger
 * of nothing but spaces draws no line.
 */
function DocItem({ store, doc, isCurrent }: PartProps & { doc: TeamKnowledgeDoc; isCurrent: boolean }) {
  const texts = useKnowledgeTexts();
  return (
    <li>
      <button
        type="button"
        data-testid={`knowledge-doc-item-${doc.docId}`}
        aria-current={isCurrent}
        onClick={() => store.selectDoc(doc.docId)}
        className="flex w-full flex-col gap-item-gap-sm rounded-lg px-item-gap py-card-pad-sm text-left outline-none transition-colors hover:bg-muted/half focus-visible:ring-2 focus-visible:ring-ring aria-[current=true]:bg-accent-soft aria-[current=true]:text-accent-foreground"
      >
        <span className="flex items-baseline gap-item-gap">
          <span className="min-w-none flex-1 truncate font-medium text-sm">{doc.title}</span>
          <span className="shrink-0 text-2xs text-muted-foreground tabular-nums">v{doc.currentVersion}</span>
        </span>
        <span className="flex flex-wrap items-center gap-stack text-2xs text-muted-foreground">
          {/* The tints of the others are too close to the chosen row's ground. */}
          <Badge variant={isCurrent ? 'outline' : kindVariant(doc.kind)} size="2xs">
            {texts.kindBadges[readKind(doc.kind)]}
          </Badge>
          <Badge variant="outline" size="2xs">
            {texts.loadBadges[readLoadMode(doc.loadMode)]}
          </Badge>
          {doc.status === 'archived' && texts.archived}
          {doc.lastOrigin === 'auto_distilled' && (
            <Badge
              variant={isCurrent ? 'outline' : 'info'}
              size="2xs"
              testid={`knowledge-doc-auto-badge-${doc.docId}`}
            >
              <Sparkles aria-hidden className="size-icon-2xs" />
              {texts.origins.auto_distilled}
            </Badge>
          )}
          <span className="ml-auto">{texts.hits(doc.hitCount ?? 0)}</span>
        </span>
        {doc.triggerSummary?.trim() && (
          <span className="line-clamp-2 text-muted-foreground text-xs leading-relaxed">
            {doc.triggerSummary}
          </span>
        )}
      </button>
    </li>
  );
}

/**
 * Lists the first six runs in the order the store gives them. A line joins the state and the
 * reason, or the goal id when there is no reason; parts that are missing fall out before the dot
 * is set. A run leads to a document only if it names one.
 */
function DistillRuns({ store, runs }: PartProps & { runs: readonly KnowledgeDistillRun[] }) {
  const texts = useKnowledgeTexts();
  // Widened to plain strings because a run may carry a status that has no text. The check with
  // Object.hasOwn below then yields false, which is filtered out; it also keeps a status such as
  // "toString" from finding an inherited member.
  const states: Readonly<Record<string, string>> = texts.runStates;
  return (
    <details
      data-testid="knowledge-distill-runs"
      className="border-border-subtle border-t pt-item-gap text-xs"
    >
      <summary className="cursor-pointer select-none text-muted-foreground">
        {texts.distillRuns(runs.length)}
      </summary>
      <ul className="mt-item-gap flex flex-col gap-item-gap-sm">
        {runs.slice(0, MAX_RUNS).map(({ runId, status = '', reason, goalId, docId }) => (
          <li key={runId} title={reason} className="flex items-baseline gap-item-gap">
            <span className="min-w-none flex-1 truncate text-muted-foreground">
              {[Object.hasOwn(states, status) && states[status], reason || goalId]
                .filter(Boolean)
                .join(' · ')}
            </span>
            {docId && (
              <Button
                variant="link"
                size="2xs"
                className="h-auto px-none"
                onClick={() => store.selectDoc(docId)}
              >
                {texts.view}
              </Button>
            )}
          </li>
        ))}
      </ul>
    </details>
  );
}

/**
 * The three states of the list exclude each other: rows, a loading line when there are none yet,
 * and the empty text when there are none, nothing loads and nothing failed. An error stands above
 * the list, so documents already read stay usable, and the loading line does not replace them
 * during a refresh.
 */
function Catalogue({ store }: PartProps) {
  const texts = useKnowledgeTexts();
  const state = useStore(store.state);
  // selectedDocId may still name a document while a new one is written, so a row counts as current
  // only when isCreating is false.
  const { docs, distillRuns, isListLoading, isListRead, listError, selectedDocId, isCreating } = state;
  return (
    <section
      aria-label={texts.catalogue}
      className="flex shrink-0 flex-col gap-card-gap border-border-subtle bg-card p-card-compact @max-3xl:max-h-1/2 @max-3xl:border-b @3xl:w-work-nav @3xl:border-r"
    >
      <header className="flex items-center gap-item-gap">
        <BookOpen aria-hidden className="size-icon-sm shrink-0 text-muted-foreground" />
        <h2 className="font-semibold text-sm">{texts.knowledge}</h2>
        {isListRead && (
          <Badge variant="secondary" size="2xs" testid="knowledge-doc-count">
            {docs.length}
          </Badge>
        )}
        <IconButton
          variant="ghost"
          size="icon-xs"
          className="ml-auto"
          tip={texts.refresh}
          testid="knowledge-refresh-btn"
          disabled={isListLoading}
          onClick={store.refresh}
        >
          <RotateCw aria-hidden className={mergeClasses(isListLoading && 'animate-spin')} />
        </IconButton>
        <Button variant="outline" size="xs" testid="knowledge-create-btn" onClick={store.startCreating}>
          <Plus aria-hidden />
          {texts.create}
        </Button>
      </header>
      <Filters store={store} />
      {listError && <RetryLine testid="knowledge-list-error" message={listError} onRetry={store.refresh} />}
      <ul
        data-testid="knowledge-doc-list"
        className="-mx-stack flex min-h-none flex-1 flex-col gap-micro overflow-y-auto px-stack"
      >
        {docs.map((doc) => (
          <DocItem
            key={doc.docId}
            store={store}
            doc={doc}
            isCurrent={doc.docId === selectedDocId && !isCreating}
          />
        ))}
        {docs.length === 0 && isListLoading && (
          <li>
            <LoadingLine className="text-xs">{texts.loadingList}</LoadingLine>
          </li>
        )}
        {docs.length === 0 && !isListLoading && !listError && (
          <li
            data-testid="knowledge-list-empty"
            className="text-center text-muted-foreground text-xs @3xl:py-section"
          >
            {texts.emptyList}
          </li>
        )}
      </ul>
      {distillRuns.length > 0 && <DistillRuns store={store} runs={distillRuns} />}
    </section>
  );
}

/** Without room beside the form, the versions stand below it, where nobody may see them open. */
const bringIntoSight = (versions: HTMLElement | null) => versions?.scrollIntoView({ block: 'nearest' });

/**
 * Shows one of several things: a loading line, an error, nothing, the invitation to write a first
 * document, or the form with the versions beside it. The hooks stand before the early returns,
 * because React needs them in the same order at each render.
 */
function Document({ store, onOpenGoal }: PartProps & Pick<KnowledgeTabProps, 'onOpenGoal'>) {
  const texts = useKnowledgeTexts();
  const state = useStore(store.state);
  const { isCreating, doc, versions, isDocLoading, docError, selectedDocId, isHistoryOpen, busyAction } =
    state;
  // Reloading the latest version, giving up a new document and rolling back go through this, since
  // each replaces what was typed. The question itself is drawn at the end of the form's branch, so
  // it has to stay there for those buttons to work.
  const discarding = useDiscardQuestion(store.hasUnsavedText);
  // Starts as false, so opening the workspace on a stored document moves no focus.
  const wasCreating = useRef(false);
  // The old form leaves the page together with the element that had the focus, and a keyboard user
  // would have to begin again at the top.
  useEffect(() => {
    // The form for the new document is another one than that for the stored.
    if (isCreating !== wasCreating.current) handFocusTo('knowledge-title-input', 'knowledge-create-btn');
    // Remembered only after the comparison; set earlier, it would equal isCreating and the focus
    // would never be handed over.
    wasCreating.current = isCreating;
  }, [isCreating]);

  // The order of the checks below matters: loading comes before the error, so a retry shows that
  // it is under way, and the empty state comes last. While a new document is written none of them
  // applies, even without a stored one.
  if (!isCreating && !doc) {
    // A list that is still loading and has no rows counts as loading too, or the invitation to
    // write a first document would flash up before the documents arrive.
    if (isDocLoading || (state.isListLoading && state.docs.length === 0)) {
      return <LoadingLine>{texts.loadingDoc}</LoadingLine>;
    }
    // A retry needs a document to ask for, so without a selected one only the message is shown.
    if (docError) {
      return (
        <div className="m-auto flex flex-col items-center gap-card-gap text-center text-muted-foreground text-sm">
          <ErrorLine>{docError}</ErrorLine>
          {selectedDocId && (
            <Button variant="outline" size="sm" onClick={store.retryDoc}>
              {texts.retry}
            </Button>
          )}
        </div>
      );
    }
    // The list says what is wrong.
    if (!state.isListRead) return null;
    // Reached only when the list has been read, nothing is loading and no error stands.
    return (
      <EmptyState
        icon={BookOpen}
        heading={texts.emptyTitle}
        hint={texts.emptyText}
        testid="knowledge-empty-state"
      >
        <Button testid="knowledge-empty-create-btn" onClick={store.startCreating}>
          {texts.createFirst}
        </Button>
      </EmptyState>
    );
  }
  // The store may still hold the former document while a new one is written. Null tells the form
  // that it has nothing stored, and hides the versions as well.
  const edited = isCreating ? null : doc;
  // The form's key changes only between writing anew and editing, so going from one stored
  // document to another keeps the same form, which gets the new doc and revision as props. The
  // versions are keyed by document instead, so their chosen version starts over. bringIntoSight is
  // defined outside the component on purpose: a function made here would be a new ref at each
  // render, and the page would scroll while somebody types.
  return (
    <div className="flex @6xl:flex-row flex-col gap-section">
      <KnowledgeDocForm
        key={edited ? 'edit' : 'create'}
        doc={edited}
        revision={state.formRevision}
        versionsCount={versions.length}
        busyAction={busyAction}
        error={state.formError}
        hasConflict={state.hasConflict}
        notice={state.notice}
        isHistoryOpen={isHistoryOpen}
        findDraft={store.findDraft}
        onType={store.keepDraft}
        onSave={store.save}
        onReloadLatest={() => discarding.request(store.reloadLatest, texts.dropsForLatest)}
        onToggleHistory={store.toggleHistory}
        onToggleStatus={store.toggleStatus}
        onDelete={store.deleteDoc}
        onCancelCreate={() => discarding.request(store.cancelCreating, texts.dropsNew)}
        onOpenGoal={onOpenGoal}
      />
      {edited && isHistoryOpen && (
        <div
          ref={bringIntoSight}
          className="@6xl:w-files-panel-flex shrink-0 border-border-subtle @max-6xl:border-t @max-6xl:pt-panel @6xl:border-l @6xl:pl-panel"
        >
          <KnowledgeVersionHistory
            key={edited.docId}
            doc={edited}
            versions={versions}
            isBusy={busyAction !== null}
            error={state.rollbackError}
            onRollback={(version) =>
              discarding.request(() => store.rollBack(version), texts.dropsForVersion(version))
            }
            onClose={store.toggleHistory}
            onOpenGoal={onOpenGoal}
          />
        </div>
      )}
      {discarding.question}
    </div>
  );
}

/**
 * One for the module, not one per store: a change of team builds a new store, which finds the
 * drafts here, along with the note of which teams left a new document behind.
 */
const unsaved = new UnsavedKnowledge(unsavedTexts);

/**
 * Lives as long as one team is shown; the exported component keys it by the team's id, so another
 * team gets a new store instead of changing this one.
 */
function Workspace({ team, selectedDocId, onSelectedDocIdChange, onOpenGoal }: KnowledgeTabProps) {
  const texts = useKnowledgeTexts();
  // The store is built once and would otherwise keep calling the callback of the first render.
  // Through the ref it reaches the newest one.
  const latest = useRef(onSelectedDocIdChange);
  latest.current = onSelectedDocIdChange;
  // The initialiser runs on the first render only, so later values of team.id have no effect on
  // this store.
  const [store] = useState(() =>
    createKnowledgeStore(
      team.id,
      { ...teamOperations, onProjectEventChanged },
      (docId) => latest.current(docId),
      unsaved,
    ),
  );
  // Layout effects run before ordinary ones, so at the first mount the store knows the selection
  // before it is opened below. It also runs before the browser paints.
  useLayoutEffect(() => store.followSelection(selectedDocId), [store, selectedDocId]);
  // The result of open goes to React, which calls it on unmounting if it is a function; open must
  // therefore return a clean-up or nothing.
  useEffect(() => store.open(), [store]);
  return (
    <section
      aria-label={texts.workspace}
      data-testid="team-knowledge-workspace"
      className="@container h-full min-h-none"
    >
      <div className="flex h-full min-h-none @3xl:flex-row flex-col">
        <Catalogue store={store} />
        <div className="scrollbar-gutter-stable flex min-h-none min-w-none flex-1 flex-col overflow-y-auto px-layout-pad py-panel">
          <Document store={store} onOpenGoal={onOpenGoal} />
        </div>
      </div>
    </section>
  );
}

/** The documents of a project group, each with all of its versions. */
export const TeamKnowledgeWorkspace = (props: KnowledgeTabProps) => (
  <Workspace key={props.team.id} {...props} />
);
