/*
 * Holds the state of a group's knowledge page and runs its reads and changes through the client. A
 * list load selects the first document if none is selected and then opens the selected one, unless
 * the user is creating a document. Changes go through `act`, one at a time, and then reload
 * silently, as project events do too. Typed text lives apart from the state in `drafts`, under a
 * key for each document, so reloads leave it alone. Each load asks whether it is still the latest
 * before it touches the state, so late answers are dropped.
 */
import { map, readonlyType } from 'nanostores';
import { daemonFailures, failureDetails } from '../../../shared/api/failure';
import type { ProjectEvent } from '../../../shared/api/project_records';
import type {
  KnowledgeDistillRun,
  TeamKnowledgeDoc,
  TeamKnowledgeVersion,
} from '../../../shared/api/team_knowledge_records';
import type { onProjectEventChanged } from '../../data/project_activity_operations';
import type * as teamOperations from '../../data/team_operations';
import { describeReadFailure, formatErrorMessage } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import { createRuns } from '../../stores/latest_run';
import { createReadRepeats } from '../../stores/read_repeats';
import { hasUnsavedText, type KnowledgeDocSaveInput, type KnowledgeDraft } from './knowledge_form';
import { getKnowledgeTexts } from './knowledge_texts';
import type { KnowledgeKind } from './knowledge_words';
import type { UnsavedKnowledge } from './unsaved_knowledge';

export type KnowledgeFilter = 'all' | KnowledgeKind;
export type KnowledgeAction = 'save' | 'status' | 'delete' | 'rollback';

/**
 * `doc` may lag behind `selectedDocId` while a load runs, and both stay set behind a new document
 * so that cancelling can return to them.
 */
interface KnowledgeState {
  filter: KnowledgeFilter;
  searchText: string;
  showsArchived: boolean;
  docs: readonly TeamKnowledgeDoc[];
  distillRuns: readonly KnowledgeDistillRun[];
  isListLoading: boolean;
  /** Until then nobody knows whether there are documents. */
  isListRead: boolean;
  listError: string;
  selectedDocId: string | null;
  isCreating: boolean;
  doc: TeamKnowledgeDoc | null;
  versions: readonly TeamKnowledgeVersion[];
  /** Grows when the form has to show the document anew, whatever is typed there. */
  formRevision: number;
  isDocLoading: boolean;
  docError: string;
  /**
   * Also the lock of `act`: while it is set, no other action starts.
   */
  busyAction: KnowledgeAction | null;
  formError: string;
  hasConflict: boolean;
  notice: string;
  isHistoryOpen: boolean;
  rollbackError: string;
}

type KnowledgeClient = Pick<
  typeof teamOperations,
  | 'listTeamKnowledge'
  | 'getTeamKnowledgeDoc'
  | 'createTeamKnowledgeDoc'
  | 'updateTeamKnowledgeDoc'
  | 'setTeamKnowledgeDocStatus'
  | 'deleteTeamKnowledgeDoc'
  | 'rollbackTeamKnowledgeDoc'
> & { onProjectEventChanged: typeof onProjectEventChanged };

/**
 * An event may carry this as its type, as its topic, or as the action of a general
 * `project_changed`.
 */
const TOPIC = 'team.knowledge.updated';
/**
 * Spread wherever a new action or another document makes the old messages stale.
 */
const NO_MESSAGES = { formError: '', hasConflict: false, notice: '', rollbackError: '' };

function isConflict(error: unknown): boolean {
  const { code, status } = failureDetails(error);
  return code === daemonFailures.versionConflict || status === 409;
}

/**
 * Blank strings count as absent, so an event with a blank `teamId` and the `projectId` "t1"
 * belongs to "t1".
 */
const firstText = (...values: unknown[]) =>
  values.find((value) => typeof value === 'string' && value.trim() !== '');

/** Whether an event says that documents of the group have changed. */
function concernsKnowledge(event: ProjectEvent, teamId: string): boolean {
  const { event: type, payload } = event;
  const isAbout =
    type === TOPIC || event.topic === TOPIC || (type === 'project_changed' && event.action === TOPIC);
  // An event that names no owner is taken to concern this group: a needless reload costs less than
  // a missed change.
  const owner = firstText(event.teamId, event.projectId, payload?.teamId, payload?.projectId);
  return isAbout && (owner === undefined || owner === teamId);
}

/** The documents of a project group, the one on show and its versions. */
export function createKnowledgeStore(
  teamId: string,
  client: KnowledgeClient,
  /** The page keeps which document is selected. */
  onSelect: (docId: string | null) => void,
  drafts: UnsavedKnowledge,
) {
  // For group "t1", document "d1" has the key "t1:d1" and a new document has "t1:", so there is
  // room for one new document per group.
  const draftKey = (docId: string | undefined) => `${teamId}:${docId ?? ''}`;

  // A kept draft of a new document opens the form for it again, unless the user had left that
  // form; `leftNewTeams` sits in `drafts`, so a later store given the same object still knows.
  const state = map<KnowledgeState>({
    filter: 'all',
    searchText: '',
    showsArchived: false,
    docs: [],
    distillRuns: [],
    isListLoading: true,
    isListRead: false,
    listError: '',
    selectedDocId: null,
    isCreating: !drafts.leftNewTeams.has(teamId) && drafts.get(draftKey(undefined)) !== undefined,
    doc: null,
    versions: [],
    formRevision: 0,
    isDocLoading: false,
    docError: '',
    busyAction: null,
    ...NO_MESSAGES,
    isHistoryOpen: false,
  });
  const change = changerOf(state);
  // Keeps the flag and `leftNewTeams` in step, so creating mode is to be switched here and not
  // through `change`. Leaving does not delete the draft.
  const setCreating = (isCreating: boolean) => {
    if (isCreating) drafts.leftNewTeams.delete(teamId);
    else drafts.leftNewTeams.add(teamId);
    change({ isCreating });
  };
  // Lets `followSelection` tell a selection made before the page opened from one made by the user
  // later.
  let isOpen = false;
  // Each call starts a run and returns a test that holds until the next run starts. List and
  // document have their own, so that neither outdates the other.
  const startListLoad = createRuns();
  const startDocLoad = createRuns();
  const listRepeats = createReadRepeats(state, () => loadList({ isSilent: true }));
  const docRepeats = createReadRepeats(state, () => {
    const { selectedDocId } = state.get();
    return selectedDocId && loadDoc(selectedDocId, { isSilent: true });
  });

  /** Shows a document and fills the form with it. */
  const showDoc = (doc: TeamKnowledgeDoc | null, versions = state.get().versions) =>
    change({ doc, versions, formRevision: state.get().formRevision + 1 });

  /** A document that is gone elsewhere can be written anew from what was typed of it. */
  function saveForNewDoc(docId: string | undefined, error: unknown): Partial<KnowledgeState> | undefined {
    // Applies only if a known document answers 404 and its draft holds unsaved text; otherwise
    // undefined tells the caller to treat the error as an ordinary one.
    const typed = drafts.get(draftKey(docId));
    if (!docId || failureDetails(error).status !== 404 || !typed || !hasUnsavedText(typed)) return undefined;
    const { deletedElsewhere, deletedBesideNew } = getKnowledgeTexts();
    const newDoc = drafts.get(draftKey(undefined));
    // There is room for only one new document. If that one already has text, both drafts stay
    // where they are and only a message is returned.
    if (newDoc && hasUnsavedText(newDoc)) return { formError: deletedBesideNew };
    drafts.delete(draftKey(docId));
    // Without a base the next save creates a document instead of updating the one that is gone.
    drafts.set(draftKey(undefined), { base: null, fields: typed.fields });
    setCreating(true);
    select(null);
    return { ...NO_MESSAGES, doc: null, versions: [], isHistoryOpen: false, formError: deletedElsewhere };
  }

  /** A silent load changes what is there, and leaves alone what the user is typing. */
  async function loadDoc(docId: string, { isSilent = false } = {}): Promise<void> {
    const isLatest = startDocLoad();
    // A silent load shows no progress and keeps the former error until it has an answer.
    if (!isSilent) change({ isDocLoading: true, docError: '' });
    try {
      const { doc, versions } = await client.getTeamKnowledgeDoc({ teamId, docId });
      if (!isLatest()) return;
      docRepeats.end();
      // The same document is replaced without raising `formRevision`, so the form is not filled
      // again. Any other one goes through `showDoc`, which does raise it.
      if (isSilent && state.get().doc?.docId === docId) change({ doc, versions });
      else showDoc(doc, versions);
      // Needed after silent loads too: one may have overtaken a visible load, whose own answer is
      // then dropped and can no longer clear the flag.
      change({ isDocLoading: false, docError: '' });
    } catch (error) {
      if (!isLatest()) return;
      docRepeats.noteFailure();
      const rescue = saveForNewDoc(docId, error);
      // A failed silent load keeps the document on show. A visible one clears it, unless
      // `saveForNewDoc` has taken charge or left a message beside it.
      if (!isSilent && !rescue) showDoc(null, []);
      change({
        isDocLoading: false,
        docError: describeReadFailure({ zh: '文档', en: 'the document' }, error),
        ...rescue,
      });
    }
  }

  function select(docId: string | null): void {
    if (docId === state.get().selectedDocId) return;
    // The state changes before the page is told, so if the page reports the same id back,
    // `followSelection` finds nothing to do.
    change({ selectedDocId: docId });
    onSelect(docId);
  }

  /** Opens the selected document; one that is on show already stays as it is. */
  function openSelected(): void {
    const { selectedDocId, doc } = state.get();
    if (selectedDocId === null) {
      // Nothing is loaded here; starting a run merely outdates one under way, whose answer would
      // otherwise bring a document back.
      startDocLoad();
      docRepeats.end();
      showDoc(null, []);
    } else if (doc?.docId !== selectedDocId) {
      // Reached only when another document has to be loaded. `selectDoc` therefore leaves creating
      // mode itself, as the selected document may already be on show.
      setCreating(false);
      change(NO_MESSAGES);
      void loadDoc(selectedDocId);
    }
  }

  async function loadList({ isSilent = false } = {}): Promise<void> {
    const isLatest = startListLoad();
    if (!isSilent) change({ isListLoading: true, listError: '' });
    const { filter, searchText, showsArchived } = state.get();
    const query = searchText.trim();
    try {
      // Conditions that do not narrow are left out: "all" sends no kind, showing archived
      // documents sends no status, and a blank search sends no query.
      const { docs, distillRuns } = await client.listTeamKnowledge({
        teamId,
        ...(filter !== 'all' && { kind: filter }),
        ...(!showsArchived && { status: 'active' }),
        ...(query && { q: query }),
      });
      if (!isLatest()) return;
      listRepeats.end();
      change({ docs, distillRuns, isListLoading: false, isListRead: true, listError: '' });
      // The list may be renewed beside a new document, but selecting or opening one now would take
      // the user away from the form.
      if (state.get().isCreating) return;
      // Only a missing selection is filled. A selected document that the filter leaves out stays
      // selected and on show.
      if (state.get().selectedDocId === null) select(docs[0]?.docId ?? null);
      openSelected();
    } catch (error) {
      if (!isLatest()) return;
      listRepeats.noteFailure();
      // The documents read before stay listed beside the error.
      change({
        isListLoading: false,
        listError: describeReadFailure({ zh: '知识库', en: 'the documents' }, error),
      });
    }
  }

  // Never rejects because of a failed read, since both loads catch their errors and put them into
  // the state. A finished save is thus not reported as failed when only the reload after it fails.
  async function reloadAll(docId: string | null): Promise<void> {
    await Promise.all([loadList({ isSilent: true }), docId && loadDoc(docId, { isSilent: true })]);
  }

  /** Runs an action unless another one is under way; a failure leaves the document as it is. */
  async function act(
    busyAction: KnowledgeAction,
    action: () => Promise<void>,
    onFailure: (error: unknown) => Partial<KnowledgeState> = (error) => ({
      formError: formatErrorMessage(error),
    }),
  ): Promise<void> {
    // A second call is dropped, not queued, and its promise resolves as usual. The lock is set
    // before the first wait, so two quick clicks cannot both pass.
    if (state.get().busyAction) return;
    change({ busyAction, ...NO_MESSAGES });
    try {
      await action();
    } catch (error) {
      change(onFailure(error));
    } finally {
      change({ busyAction: null });
    }
  }

  // Each change starts a load at once. Typing "a" and then "ab" starts two, and only the answer
  // for "ab" reaches the list.
  const narrow = (changes: Partial<Pick<KnowledgeState, 'filter' | 'searchText' | 'showsArchived'>>) => {
    change(changes);
    void loadList();
  };

  return {
    state: readonlyType(state),

    open(): () => void {
      isOpen = true;
      void loadList();
      // The caller gets the client's function for ending the subscription and has to call it when
      // the page goes.
      return client.onProjectEventChanged((event) => {
        if (!concernsKnowledge(event, teamId)) return;
        // While a document is being created only the list is renewed; the document waiting behind
        // it is not read.
        const { isCreating, selectedDocId } = state.get();
        void reloadAll(isCreating ? null : selectedDocId);
      });
    },

    /** The page has selected a document. */
    followSelection(docId: string | null): void {
      if (docId === state.get().selectedDocId) return;
      change({ selectedDocId: docId });
      // The user comes back to his new document: the selected one waits behind it.
      if (isOpen || !state.get().isCreating) openSelected();
    },

    refresh: () => loadList(),
    setFilter: (filter: KnowledgeFilter) => narrow({ filter }),
    search: (searchText: string) => narrow({ searchText }),
    setShowsArchived: (showsArchived: boolean) => narrow({ showsArchived }),

    selectDoc(docId: string): void {
      // Must come first: if the document behind the new one is chosen again, `select` and
      // `openSelected` both find nothing to do, and only this line leaves the form. The draft of
      // the new document stays.
      setCreating(false);
      select(docId);
      openSelected();
    },
    retryDoc(): void {
      const { selectedDocId } = state.get();
      if (selectedDocId) void loadDoc(selectedDocId);
    },

    /** The unsaved texts of a document, or of a new one. */
    findDraft: (docId: string | undefined): KnowledgeDraft | undefined => drafts.get(draftKey(docId)),
    /** Whether the form on show has something that no version holds. */
    hasUnsavedText(): boolean {
      // A kept draft is not enough, as it may equal the stored document. The function called below
      // is the imported one, which compares the two, not this method.
      const { isCreating, doc } = state.get();
      const draft = drafts.get(draftKey(isCreating ? undefined : doc?.docId));
      return draft !== undefined && hasUnsavedText(draft);
    },
    keepDraft: (docId: string | undefined, draft: KnowledgeDraft): void => {
      drafts.set(draftKey(docId), draft);
    },

    startCreating(): void {
      setCreating(true);
      change({ isHistoryOpen: false, ...NO_MESSAGES });
    },
    cancelCreating(): void {
      // Unlike choosing another document, cancelling gives up the text, so the form does not come
      // back on the next page load.
      drafts.delete(draftKey(undefined));
      const { selectedDocId, docs } = state.get();
      setCreating(false);
      change(NO_MESSAGES);
      // Nothing is selected if creating began without a selection or after a rescue from a
      // deletion; the first listed document then takes its place.
      if (selectedDocId === null) select(docs[0]?.docId ?? null);
      openSelected();
    },

    save: ({ docId, expectedVersion, changeSummary, ...content }: KnowledgeDocSaveInput): Promise<void> =>
      act(
        'save',
        async () => {
          const { notices } = getKnowledgeTexts();
          const text = { teamId, ...content, ...(changeSummary && { changeSummary }) };
          // Remembered to be compared by identity after the request: a different object means that
          // the user has typed in the meantime.
          const sent = drafts.get(draftKey(docId));
          const doc = docId
            ? await client.updateTeamKnowledgeDoc({ ...text, docId, expectedVersion })
            : await client.createTeamKnowledgeDoc(text);
          const draft = drafts.get(draftKey(docId));
          // The old key is cleared in any case. For a new document it differs from the key the
          // later text moves to, and a draft left there would open the form again.
          drafts.delete(draftKey(docId));
          // Texts that were typed meanwhile go on from the new version.
          if (draft && draft !== sent)
            drafts.set(draftKey(doc.docId), { base: doc, fields: { ...draft.fields, changeSummary: '' } });
          const { currentVersion = 1 } = doc;
          // An update keeps the versions on show until the reload brings the new one; a created
          // document starts with none. The document is shown before it is selected, so that
          // opening the selection does not load it again.
          showDoc(doc, docId ? undefined : []);
          if (!docId) {
            setCreating(false);
            select(doc.docId);
          }
          change({ notice: docId ? notices.saved(currentVersion) : notices.created(currentVersion) });
          // Awaited inside the action, so the store stays busy until list and document are fresh.
          await reloadAll(doc.docId);
        },
        (error) =>
          saveForNewDoc(docId, error) ?? {
            formError: formatErrorMessage(error),
            hasConflict: isConflict(error),
          },
      ),

    /** Gives up what was typed for the latest version. */
    async reloadLatest(): Promise<void> {
      const { selectedDocId } = state.get();
      if (!selectedDocId) return;
      // The draft has to go before the load, which is deliberately not silent: it raises
      // `formRevision`, so the form takes the loaded version.
      drafts.delete(draftKey(selectedDocId));
      change({ hasConflict: false, formError: '' });
      await Promise.all([loadList({ isSilent: true }), loadDoc(selectedDocId)]);
    },

    toggleStatus: (): Promise<void> =>
      act('status', async () => {
        const { doc } = state.get();
        if (!doc) return;
        const { notices } = getKnowledgeTexts();
        // Any status other than "active", also a missing one, leads to "active".
        const status = doc.status === 'active' ? 'archived' : 'active';
        const changed = await client.setTeamKnowledgeDocStatus({ teamId, docId: doc.docId, status });
        // `showDoc` is avoided here because a new status must not refill the form over what is
        // typed.
        change({ doc: changed, notice: status === 'archived' ? notices.archived : notices.restored });
        await loadList({ isSilent: true });
      }),

    deleteDoc: (): Promise<void> =>
      act('delete', async () => {
        const { doc } = state.get();
        if (!doc) return;
        await client.deleteTeamKnowledgeDoc({ teamId, docId: doc.docId });
        // Only after the deletion has succeeded, so a failure does not cost the user his text.
        drafts.delete(draftKey(doc.docId));
        // The list still holds the deleted document until it is read again. With "d1" and "d2"
        // listed, deleting "d1" selects "d2"; after the last one the selection becomes null and
        // the view is emptied.
        const docs = state.get().docs.filter(({ docId }) => docId !== doc.docId);
        change({ docs, isHistoryOpen: false });
        select(docs[0]?.docId ?? null);
        openSelected();
        await loadList({ isSilent: true });
      }),

    rollBack: (targetVersion: number): Promise<void> =>
      act(
        'rollback',
        async () => {
          const { doc } = state.get();
          if (!doc) return;
          const { docId } = doc;
          const changed = await client.rollbackTeamKnowledgeDoc({ teamId, docId, targetVersion });
          // What was typed belonged to the version that has just been replaced. `showDoc` then has
          // the form filled with the restored content.
          drafts.delete(draftKey(docId));
          showDoc(changed);
          const { notices } = getKnowledgeTexts();
          change({ notice: notices.rolledBack(targetVersion, changed.currentVersion ?? targetVersion) });
          await reloadAll(docId);
        },
        (error) => ({ rollbackError: formatErrorMessage(error) }),
      ),

    toggleHistory: () => change({ isHistoryOpen: !state.get().isHistoryOpen }),
  };
}

export type KnowledgeStore = ReturnType<typeof createKnowledgeStore>;
