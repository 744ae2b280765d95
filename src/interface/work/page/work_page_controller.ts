/*
 * Holds the state of a space's work page and keeps it in step with the address, the daemon and the
 * stores. User actions pass through go, which changes the view and then navigates; address changes
 * come back through followAddress, which only changes the view. The selected group is derived from
 * the catalogue's list and the view, and a change of it points the shared live store at that
 * group. Nothing is followed until start is called, and the function it returns must be called to
 * stop.
 */
import { atom, computed, readonlyType } from 'nanostores';
import type { ProjectEvent } from '../../../shared/api/project_records';
import type { Team, TeamCreateInput, TeamPlanItem } from '../../../shared/api/team_records';
import type { Draft } from '../../composer/draft/draft_parts';
import { createTeam, onChatStreamEvent, onProjectEventChanged, updateTeam } from '../../data/desktop_api';
import { formatErrorMessage } from '../../design/notify';
import { loadBoardLayout, saveBoardLayout } from '../../groups/board/board_layout';
import { teamSettingsEqual } from '../../groups/settings/team_settings_equal';
import { openInPreviewHost } from '../../rich_content/entities/preview_host';
import { activeRoute } from '../../shell/active_route';
import { buildRouteHash } from '../../shell/route_hash';
import { router } from '../../shell/router';
import { composerDraftStore } from '../../stores/composer_draft_store';
import { onDaemonReconnected } from '../../stores/daemon_status_store';
import { pageStorage } from '../../stores/page_storage';
import { projectUnreadStore } from '../../stores/project_unread_store';
import { pendingSendQueue } from '../conversation/pending_send_queue';
import type { GroupConversation } from '../group_panels';
import { groupLiveStore } from '../store/group_live_store';
import { getWorkTexts } from '../work_texts';
import { followEntityTitles } from './entity_titles';
import { createGroupCatalogue } from './group_catalogue';
import { followGroup } from './group_follower';
import { createLiveActions } from './live_actions';
import { createSessionResume } from './session_resume';
import { followUnreadMarks } from './unread_marks';
import {
  findMemberOf,
  isSameView,
  paramsOfView,
  viewOfParams,
  WITH_LEAD,
  type WorkTab,
  type WorkView,
} from './work_view';

const ROUTE = 'work';
const PREWARM_DELAY_MS = 400;
const PREWARMED_TEAMS = 3;
const TEAM_ACTIONS: ReadonlySet<string | undefined> = new Set([
  'team.created',
  'team.updated',
  'team.deleted',
  'team.member.updated',
]);

/** The address that the page itself has written last: another space's page must not follow it. */
let lastWrittenHash: string | null = null;

/**
 * Swaps the hash in place and keeps the path, the query and the history state.
 */
function replaceAddress(hash: string): void {
  const { location, history } = window;
  if (location.hash === hash) return;
  history.replaceState(history.state, '', `${location.pathname}${location.search}${hash}`);
  // The browser fires no hashchange for replaceState, so without this the listeners would miss the
  // new address.
  window.dispatchEvent(new HashChangeEvent('hashchange'));
}

/** The work page of a space: its project groups, the one that is selected, and what of it shows. */
export function createWorkPageController(spaceId: string) {
  // One store serves the whole window, so this controller has to reset it before use, as
  // followSelectedGroup does.
  const store = groupLiveStore;
  const catalogue = createGroupCatalogue(spaceId);
  const liveActions = createLiveActions(catalogue, store);
  const resume = createSessionResume(pageStorage);

  const view = atom<WorkView>({
    isDetail: false,
    teamId: null,
    tab: 'conversation',
    conversation: WITH_LEAD,
  });
  // Null as long as the list lacks the group, for example when the address names one before the
  // list has been read.
  const selectedTeam = computed(
    [catalogue.teams, view],
    (teams, { teamId }) => teams.find(({ id }) => id === teamId) ?? null,
  );
  const isShown = computed(activeRoute.keepAliveId, (id) => id === ROUTE);
  // The page can stay alive out of sight, and a group on it then doesn't count as open.
  const isGroupOpen = computed([isShown, view], (isInSight, { isDetail }) => isInSight && isDetail);
  const error = atom('');
  const isRailOpen = atom(true);
  const selectedDocId = atom<string | null>(null);
  const rename = atom<{ teamId: string; title: string; isSaving: boolean } | null>(null);
  const deletedTeamIds = new Set<string>();
  /** The user wants to see the board: no group opens by itself any more. */
  let isBoardWanted = false;

  // The one place that writes the view. A chosen document belongs to its group and is dropped with
  // it; a rename also ends when the group is closed, while a mere change of tab keeps both.
  function setView(next: WorkView): void {
    const current = view.get();
    if (isSameView(current, next)) return;
    if (next.teamId !== current.teamId) selectedDocId.set(null);
    if (!next.isDetail || next.teamId !== current.teamId) rename.set(null);
    view.set(next);
  }

  // Reads the view at the time of the call, so it has to come after setView.
  const hashOfView = () => buildRouteHash(ROUTE, paramsOfView(view.get(), selectedTeam.get()));

  /** Shows something else because the user wants it, which "back" takes back. */
  function go(changes: Partial<WorkView>): void {
    setView({ ...view.get(), ...changes });
    error.set('');
    // Written only while a group is open, so going back to the board keeps the last open group
    // remembered.
    if (view.get().isDetail) resume.write(view.get());
    lastWrittenHash = hashOfView();
    router.navigate(ROUTE, paramsOfView(view.get(), selectedTeam.get()));
  }

  /** Corrects what shows, which leaves no trace in the history. */
  function leaveGroup(): void {
    setView({ isDetail: false, teamId: null, tab: 'conversation', conversation: WITH_LEAD });
    // Keeps openUnreadGroup from opening another group right after this one was left.
    isBoardWanted = true;
    // Out of sight the address belongs to another page and must not be overwritten.
    if (!isShown.get()) return;
    lastWrittenHash = hashOfView();
    replaceAddress(lastWrittenHash);
  }

  // Runs when the route changes, when the list is first loaded and when another group becomes
  // selected, since each can change what the same address means.
  function followAddress(): void {
    if (router.currentRouteId.get() !== ROUTE) return;
    const params = router.currentParams.get();
    const { teamId } = params;
    if (!teamId) {
      // Coming from an open group to an address without one, as "back" does, counts as asking for
      // the board. At the start no group is open, so the flag stays down and an unread group may
      // still open.
      if (view.get().isDetail) isBoardWanted = true;
      setView(viewOfParams(view.get(), params, null));
      return;
    }
    const team = catalogue.findTeam(teamId);
    // History may still hold the address of a group deleted meanwhile; that leads to the board.
    if (deletedTeamIds.has(teamId)) leaveGroup();
    else setView(viewOfParams(view.get(), params, team));
    // Before the first load a missing group proves nothing; the listener on isLoaded calls this
    // again.
    if (!team && catalogue.isLoaded.get()) void lookForGroup(teamId);
  }

  /** A group that the address names may be newer than the list; the board shows when it isn't there at all. */
  async function lookForGroup(teamId: string): Promise<void> {
    await catalogue.read();
    // A failed read lands in the catalogue's error and doesn't reject. It can't show that the
    // group is gone, so the view then stays.
    const isMissing = !catalogue.error.get() && !catalogue.findTeam(teamId);
    // The user may have moved on during the read, so the view is checked afresh.
    if (isMissing && view.get().isDetail && view.get().teamId === teamId) leaveGroup();
  }

  /** Selects a group as soon as there are any, so that its conversations are there when it is opened. */
  function selectKnownGroup(teams: readonly Team[], previous: readonly Team[] = []): void {
    const { teamId, isDetail } = view.get();
    if (teams.some(({ id }) => id === teamId)) return;
    // An open group is never swapped for another. If the list had it before and has lost it, it is
    // handled as deleted.
    if (teamId && isDetail) {
      // One that never was there is looked for when the address names it.
      if (previous.some(({ id }) => id === teamId)) removeDeletedTeam(teamId);
      return;
    }
    const last = resume.read();
    // With groups A and B in the list, a remembered B is selected along with its tab and
    // conversation; a remembered C that is no longer listed gives way to A and the lead's
    // conversation.
    const resumed = last && teams.some(({ id }) => id === last.teamId) ? last : null;
    const { tab, conversation } = resumed ?? { tab: 'conversation', conversation: WITH_LEAD };
    setView({ isDetail: false, teamId: resumed?.teamId ?? teams[0]?.id ?? null, tab, conversation });
  }

  function forgetGroup(teamId: string): void {
    // Marked first, so that whatever the clearing below sets off already sees the group as
    // deleted.
    deletedTeamIds.add(teamId);
    projectUnreadStore.forgetTeam(teamId);
    composerDraftStore.clearByPrefix(`team:${spaceId}:${teamId}:`);
    pendingSendQueue.clear(teamId);
    liveActions.forgetTeam(teamId);
    resume.forgetTeam(teamId);
    store.forgetTeam(teamId);
  }

  function removeDeletedTeam(teamId: string): void {
    // The same deletion can be told by the user's action, a project event and a new list; only the
    // first one does the work.
    if (deletedTeamIds.has(teamId)) return;
    forgetGroup(teamId);
    // Comes before the removal from the list, which wakes selectKnownGroup: with no group open any
    // more, that can select one of the rest. The other way round the page would be left without a
    // selected group.
    if (view.get().teamId === teamId) leaveGroup();
    catalogue.removeTeam(teamId);
    // Has to follow the removal, since the layout is loaded against the groups that remain.
    saveBoardLayout(spaceId, loadBoardLayout(spaceId, catalogue.teams.get()));
  }

  function followProjectEvent(event: ProjectEvent): void {
    const { action, payload = {} } = event;
    if ((event.event || event.eventType) !== 'project_changed' || !TEAM_ACTIONS.has(action)) return;
    if (action === 'team.deleted') {
      // The id may stand in any of four fields; the first string that isn't blank wins, trimmed.
      const ids = [event.teamId, event.projectId, payload.teamId, payload.projectId];
      const teamId = ids.find((id): id is string => typeof id === 'string' && id.trim() !== '')?.trim();
      if (teamId) removeDeletedTeam(teamId);
    }
    // Deletions are read after as well. Removing the group has already made older readings void,
    // so a late answer can't bring it back.
    void catalogue.read();
  }

  function openGoal(goalId: string): void {
    const { teamId } = view.get();
    if (!teamId || !goalId) return;
    const target = {
      entityType: 'goal',
      entityId: goalId,
      scopeId: teamId,
      teamId,
      projectId: teamId,
      spaceId,
    };
    openInPreviewHost(target, { spaceId });
    go({ tab: 'conversation' });
  }

  const openTeam = ({ id }: Team) => {
    // Lifts the wish for the board, which leaving the group sets again.
    isBoardWanted = false;
    go({ isDetail: true, teamId: id, tab: 'conversation', conversation: WITH_LEAD });
  };

  /** What a message names and the user wants to see; others open what isn't of this page. */
  function openEntityRef(kind: unknown, id: unknown): void {
    const team = selectedTeam.get();
    // While the page is out of sight it must not react, or it would navigate away from the page in
    // view.
    if (!team || typeof id !== 'string' || !isShown.get()) return;
    const shown = { isDetail: true, tab: 'conversation' } as const;
    if (kind === 'agent') {
      const member = findMemberOf(team, id);
      if (!member) return;
      // The lead has a conversation of its own kind, so it isn't opened by member id.
      go({ ...shown, conversation: member.isLead ? WITH_LEAD : { type: 'agent', memberId: member.id } });
    } else if (kind === 'task') {
      // A task may be named by its id or its title; what opens is the goal it belongs to.
      const task = store.tasks.get().find((known) => known.id === id || known.title === id);
      if (task) openGoal(task.goalId);
    } else if (kind === 'team' && id === team.id) go(shown);
  }

  /** Points the window's conversations at the selected group, as long as it is selected. */
  function followSelectedGroup(): () => void {
    let stopFollowing = () => {};
    let followed: Team | null = null;
    // Clears what another space may have left in the shared store, even before a group is
    // selected.
    store.reset(spaceId, null);
    const stopSelection = selectedTeam.subscribe((team) => {
      const previous = followed;
      // Kept before the early return, so the next comparison is with the newest record.
      followed = team;
      // What the group is doing changes all the time and concerns nobody here.
      if (team && previous && teamSettingsEqual(team, previous)) return;
      store.reset(spaceId, team);
      // Changed settings of the same group reset the store with the new record but leave its
      // follower running.
      if (team?.id === previous?.id) return;
      // The old follower stops before the new one starts, so two groups never feed the store at
      // once from here.
      stopFollowing();
      stopFollowing = team
        ? followGroup(team.id, { spaceId, catalogue, store, isOpen: isGroupOpen })
        : () => {};
      // Only now the members are known that the address may name.
      if (team) followAddress();
    });
    return () => {
      stopSelection();
      stopFollowing();
    };
  }

  /** Reads ahead what the first groups will show. */
  function followPrewarming(): () => void {
    let timer: ReturnType<typeof setTimeout> | undefined;
    // The flag turns true once and isn't lowered again, so the timer is set at most once for each
    // start.
    const stop = catalogue.isLoaded.subscribe((isLoaded) => {
      if (!isLoaded) return;
      // The list is read when the timer fires, so the first three groups are those of that moment.
      const prewarm = () =>
        store.prewarmTopTeamsPrincipalHistory(spaceId, catalogue.teams.get().slice(0, PREWARMED_TEAMS));
      timer = setTimeout(prewarm, PREWARM_DELAY_MS);
    });
    return () => {
      stop();
      clearTimeout(timer);
    };
  }

  /** At the start the first group in which someone has answered opens by itself. */
  function openUnreadGroup(unreadTeams: ReadonlySet<string>): void {
    // Called on each change of the unread groups, but acts only while the board is in sight and
    // the user hasn't asked for it. With several unread groups the first in the list's order
    // opens.
    if (isBoardWanted || view.get().isDetail || !isShown.get()) return;
    const team = catalogue.teams.get().find(({ id }) => unreadTeams.has(id));
    if (team) openTeam(team);
  }

  return {
    spaceId,
    teams: catalogue.teams,
    experts: catalogue.experts,
    isLoading: catalogue.isLoading,
    view: readonlyType(view),
    isShown,
    selectedTeam,
    error: computed([error, catalogue.error], (own, ofCatalogue) => own || ofCatalogue),
    isRailOpen,
    selectedDocId,
    rename: readonlyType(rename),
    liveActionsByTeamId: liveActions.liveActionsByTeamId,
    plansByTeamId: computed([catalogue.teams, selectedTeam, store.goals], (teams, selected, goals) =>
      Object.fromEntries(
        teams.map((team): [string, readonly TeamPlanItem[]] => {
          // The live store holds goals of the selected group only; the others, or a selected group
          // whose goals aren't there yet, use their list record.
          const own = team === selected && goals.length > 0 ? goals : (team.goals ?? []);
          return [team.id, own.flatMap(({ tasks = [] }) => tasks)];
        }),
      ),
    ),
    hasActiveRuns: computed(
      [selectedTeam, liveActions.liveActionsByTeamId, store.agents],
      (team, actions, agents) =>
        team !== null && (!!actions[team.id] || Object.values(agents).some((member) => member?.executing)),
    ),

    openTeam,
    openTeamSettings: ({ id }: Team) =>
      go({ isDetail: true, teamId: id, tab: 'settings', conversation: WITH_LEAD }),
    selectTab: (tab: WorkTab) => go({ tab }),
    selectConversation: (conversation: GroupConversation) => go({ tab: 'conversation', conversation }),
    openGoal,
    openEntityRef,
    removeDeletedTeam,

    backToOverview(): void {
      // Set by hand because go closes the group before followAddress sees the new address, so the
      // check there no longer notices the step back.
      isBoardWanted = true;
      go({ isDetail: false });
      catalogue.scheduleRead();
    },

    openKnowledgeDoc(docId: string): void {
      go({ tab: 'knowledge' });
      selectedDocId.set(docId);
    },

    quoteFilesToConversation(parts: Draft): void {
      const { teamId } = view.get();
      if (!teamId || parts.length === 0) return;
      // Queued before the view changes, so the parts are already waiting when the lead's
      // conversation shows.
      pendingSendQueue.queue(teamId, parts);
      go({ tab: 'conversation', conversation: WITH_LEAD });
    },

    applyChangedTeam(team: Team): void {
      // Shows the change at once and voids any reading under way; the new reading then brings the
      // daemon's own list.
      catalogue.putTeam(team);
      void catalogue.read();
    },

    beginRename: ({ id, title = '' }: Team) => rename.set({ teamId: id, title, isSaving: false }),
    cancelRename: () => rename.set(null),
    setRenameDraft(title: string): void {
      const known = rename.get();
      // Without a rename under way the text is dropped, so a late keystroke can't reopen one.
      if (known) rename.set({ ...known, title });
    },

    async saveRename(): Promise<void> {
      const edited = rename.get();
      // A second save while the first is running does nothing.
      if (!edited || edited.isSaving) return;
      const { teamId } = edited;
      const title = edited.title.trim();
      if (!title) {
        error.set(getWorkTexts().nameMissing);
        return;
      }
      rename.set({ ...edited, isSaving: true });
      error.set('');
      try {
        const team = await updateTeam({ spaceId, teamId, title });
        // An answer without members is no usable group record; it takes the path of a failed
        // request and never reaches the list.
        if (!team?.members) throw new Error(getWorkTexts().noGroupAnswered);
        catalogue.putTeam(team);
        // During the request the user may have cancelled or begun to rename another group, and
        // that state must survive.
        if (rename.get()?.teamId === teamId) rename.set(null);
      } catch (failure) {
        error.set(formatErrorMessage(failure));
        // Puts back the draft as typed, with isSaving false, so the user can try again; a
        // cancelled rename stays closed.
        if (rename.get()?.teamId === teamId) rename.set(edited);
      }
    },

    /** Rejects with what the dialog shows. */
    async createGroup(input: Omit<TeamCreateInput, 'spaceId'>): Promise<void> {
      const team = await createTeam({ ...input, spaceId });
      // Thrown before the group enters the list, so an incomplete answer neither shows nor opens
      // here.
      if (!team?.assetFolder?.trim()) throw new Error(getWorkTexts().noFolderAnswered);
      // Must precede openTeam, since the selected group is looked up in the list.
      catalogue.putTeam(team);
      openTeam(team);
    },

    async startNewLeadConversation(): Promise<void> {
      error.set('');
      // A failure ends up in the page's error, so the caller gets no rejection from it.
      await store.startNewConversation().catch((failure) => error.set(formatErrorMessage(failure)));
    },

    /** Begins to follow the daemon and the address; the answer ends that. */
    start(): () => void {
      // The address was written for a group of another space.
      if (window.location.hash && window.location.hash === lastWrittenHash)
        replaceAddress(buildRouteHash(ROUTE));
      // The order counts, as subscribe calls its listener at once: the address is taken up before
      // selectKnownGroup could fall back on the remembered group. Each entry has to yield a
      // function that stops it.
      const removals = [
        catalogue.start(),
        computed([router.currentRouteId, router.currentParams], (id, params) => ({ id, params })).subscribe(
          followAddress,
        ),
        catalogue.teams.subscribe(selectKnownGroup),
        catalogue.isLoaded.listen(followAddress),
        followSelectedGroup(),
        followPrewarming(),
        followUnreadMarks({ store, unread: projectUnreadStore, view, isShown }),
        projectUnreadStore.unreadTeams.subscribe(openUnreadGroup),
        followEntityTitles(spaceId, catalogue, store, selectedTeam),
        onChatStreamEvent(liveActions.follow),
        onProjectEventChanged(followProjectEvent),
        onDaemonReconnected(() => {
          // Project events may have been missed too, so the list is read again.
          liveActions.forgetAll();
          return catalogue.read();
        }),
      ];
      return () => {
        for (const remove of removals) remove();
      };
    },
  };
}

export type WorkPageController = ReturnType<typeof createWorkPageController>;
