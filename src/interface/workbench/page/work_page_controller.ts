/*
 * Joins narrower pieces into the state and actions of one space's work page. The catalogue holds
 * the list of groups, the navigation decides which one is selected, and the group store holds what
 * that one shows. Changes flow from the catalogue through `selectedTeam` into the store, while
 * user actions go through `go`, the editing or the store. Nothing is subscribed here before
 * `start`, whose answer undoes the subscriptions. The store is shared rather than made for each
 * controller, so following a selection begins by resetting it to this space.
 */
import { atom, computed, readonlyType } from 'nanostores';
import type { PlanItem, Team, TeamCreateInput } from '../../../shared/api/team_records';
import type { Draft } from '../../composer/draft/draft_parts';
import { onChatStreamEvent } from '../../data/chat_operations';
import { onProjectEventChanged } from '../../data/project_activity_operations';
import { getPendingApprovals } from '../../data/session_operations';
import { onUnannouncedChange } from '../../data/unannounced_changes';
import { formatErrorMessage } from '../../design/notify';
import { loadBoardLayout, saveBoardLayout } from '../../groups/board/board_layout';
import { pendingSendQueue } from '../../groups/conversation/pending_send_queue';
import { teamSettingsEqual } from '../../groups/settings/team_settings_equal';
import { findMemberOf, type GroupConversation, WITH_LEAD, type WorkTab } from '../../groups/work_view';
import { openInPreviewHost } from '../../rich_content/entities/preview_host';
import { executionTaskPanel } from '../../rich_content/executions/execution_task_panel';
import { composerDraftStore } from '../../stores/composer_draft_store';
import { onDaemonReconnected } from '../../stores/daemon_status_store';
import { readWhile } from '../../stores/live_read';
import { pageStorage } from '../../stores/page_storage';
import { projectUnreadStore } from '../../stores/project_unread_store';
import { spaceAgents, spaceTeams } from '../../stores/space_lists';
import { spaceSettingsRead } from '../../stores/space_settings_store';
import { providerList, textCatalog } from '../../stores/text_models';
import { unsavedTexts } from '../../stores/unsaved_texts';
import { onPossibleChange } from '../../stores/window_news';
import { groupLiveStore } from '../../team_store/group_live_store';
import { leadOf } from '../../team_store/group_state';
import { sessionLists } from '../../team_store/session_lists';
import { followEntityTitles } from './entity_titles';
import { createGroupCatalogue } from './group_catalogue';
import { createGroupEditing } from './group_editing';
import { followGroup } from './group_follower';
import { createLiveActions } from './live_actions';
import { createSessionResume } from './session_resume';
import { createWorkNavigation } from './work_navigation';

const PREWARM_DELAY_MS = 400;
const PREWARMED_TEAMS = 3;
/** The work page of a space: its project groups, the one that is selected, and what of it shows. */
export function createWorkPageController(spaceId: string) {
  const store = groupLiveStore;
  const catalogue = createGroupCatalogue(spaceId);
  const liveActions = createLiveActions({
    catalogue,
    getProfiles: () => store.profiles.get(),
    lists: sessionLists,
    getPendingApprovals,
    // `navigation` is a constant that gets its value further down, so this may run only after the
    // controller has been built. A call from within `createLiveActions` itself would throw.
    onWork(teamId) {
      const { view, isGroupOpen } = navigation;
      // The open group is read at once, so that its answers count as read before other windows mark them.
      if (teamId && isGroupOpen.get() && view.get().teamId === teamId) void catalogue.readTeam(teamId);
      else catalogue.scheduleRead(teamId);
    },
    onWaiting: projectUnreadStore.setWaiting,
  });
  const resume = createSessionResume(pageStorage);
  const navigation = createWorkNavigation(catalogue, resume);
  const editing = createGroupEditing(spaceId, catalogue);
  const { view, selectedTeam, isShown, go, openTeam } = navigation;
  const isRailOpen = atom(true);
  const selectedDocId = atom<string | null>(null);

  // Drops what is kept under the group's id, and leaves the group first if it is in view. Once the
  // id is gone from `catalogue.teams`, the last listener in `start` calls this again for the same
  // id, so each step has to bear being repeated.
  function removeDeletedTeam(teamId: string): void {
    if (view.get().teamId === teamId) navigation.leaveGroup();
    projectUnreadStore.forgetTeam(teamId);
    // The closing colon keeps the prefix to one group: `team:s1:t1:` doesn't match the drafts of a
    // group `t12`.
    composerDraftStore.clearByPrefix(`team:${spaceId}:${teamId}:`);
    unsavedTexts.forget(teamId);
    pendingSendQueue.clear(teamId);
    liveActions.forgetTeam(teamId);
    resume.forgetTeam(teamId);
    store.forgetTeam(teamId);
    catalogue.removeTeam(teamId);
    // Comes after the removal, because the layout is loaded against the list of teams and must be
    // saved without this one.
    saveBoardLayout(spaceId, loadBoardLayout(spaceId, catalogue.teams.get()));
  }

  /** The list is read by itself while the page shows. */
  function readBesideOthers(): void {
    if (!isShown.get()) catalogue.scheduleRead();
  }

  // A group is its own project here, so its id fills all three scope fields. Without a group in
  // view, or with an empty goal id, nothing opens and the tab stays as it is.
  function openGoal(goalId: string): void {
    const { teamId } = view.get();
    if (!teamId || !goalId) return;
    const scope = { scopeId: teamId, teamId, projectId: teamId, spaceId };
    openInPreviewHost({ entityType: 'goal', entityId: goalId, ...scope }, { spaceId });
    go({ tab: 'conversation' });
  }

  /** Points the window's conversations at the selected group, as long as it is selected. */
  function followSelectedGroup(): () => void {
    let stopFollowing = () => {};
    let followed: Team | null = null;
    // `subscribe` calls its listener at once with the present selection, so the store is emptied
    // of an earlier space before that.
    store.reset(spaceId, null);
    const stopSelection = selectedTeam.subscribe((team) => {
      const previous = followed;
      // Set before the early returns, so that the next change is compared with the latest record
      // and not with the one that last caused a reset.
      followed = team;
      // Only the group's settings matter here; its activity changes all the time.
      if (team && previous && teamSettingsEqual(team, previous)) return;
      store.reset(spaceId, team);
      // New settings alone give the store the new record, while the open document, the rename and
      // the follower stay. Only another group or another lead goes on from here. With no group
      // before or after, both comparisons find undefined on each side and end it too.
      if (team?.id === previous?.id && leadOf(team)?.id === leadOf(previous)?.id) return;
      selectedDocId.set(null);
      // The panel shows executions of the group that was left.
      if (previous) executionTaskPanel.close();
      editing.cancelRename();
      // The old follower ends before the new one begins, so that two never write to the shared
      // store side by side.
      stopFollowing();
      stopFollowing = team
        ? followGroup(team.id, { spaceId, catalogue, store, isShown, isOpen: navigation.isGroupOpen })
        : () => {};
      if (team) navigation.findAddressee(team);
    });
    return () => {
      // The selection goes first: a change after `stopFollowing` could otherwise start a follower
      // that nobody ends.
      stopSelection();
      stopFollowing();
    };
  }

  /** Reads ahead what the first groups will show. */
  function followPrewarming(): () => void {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const stop = catalogue.isLoaded.subscribe((isLoaded) => {
      if (!isLoaded) return;
      // The teams are picked when the timer fires, so the order of that moment counts. A list of
      // fewer than three is simply taken whole.
      const prewarm = () =>
        store.prewarmTopTeamsPrincipalHistory(spaceId, catalogue.teams.get().slice(0, PREWARMED_TEAMS));
      timer = setTimeout(prewarm, PREWARM_DELAY_MS);
    });
    return () => {
      stop();
      // Also fine before the list has loaded: `clearTimeout` ignores an undefined timer.
      clearTimeout(timer);
    };
  }

  return {
    spaceId,
    teams: catalogue.teams,
    experts: catalogue.experts,
    isLoading: catalogue.isLoading,
    view,
    isShown,
    selectedTeam,
    isLoaded: catalogue.isLoaded,
    listError: catalogue.error,
    retryList: catalogue.retry,
    error: readonlyType(editing.error),
    isRailOpen,
    selectedDocId,
    liveActionsByTeamId: liveActions.liveActionsByTeamId,
    plansByTeamId: computed([catalogue.teams, selectedTeam, store.goals], (teams, selected, goals) =>
      Object.fromEntries(
        teams.map((team): [string, readonly PlanItem[]] => {
          // The store's goals belong to the selected group alone, which is recognised by being the
          // same object as in the list. While the store has none, the goals in the team's own
          // record count, as they do for the other groups.
          const own = team === selected && goals.length > 0 ? goals : (team.goals ?? []);
          // Tasks of all goals become one flat list: goals with two and three tasks give five
          // items, and a goal without `tasks` adds none.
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
    correctConversation: navigation.correctConversation,
    openGoal,
    removeDeletedTeam,

    backToOverview(): void {
      navigation.backToOverview();
      catalogue.scheduleRead();
    },

    openKnowledgeDoc(docId: string): void {
      go({ tab: 'knowledge' });
      selectedDocId.set(docId);
    },

    quoteFilesToConversation(parts: Draft): void {
      const { teamId } = view.get();
      if (!teamId || parts.length === 0) return;
      // Queued before the switch, so that the parts are already waiting when the lead's
      // conversation shows.
      pendingSendQueue.queue(teamId, parts);
      go({ tab: 'conversation', conversation: WITH_LEAD });
    },

    /** Opens a member, task or group that a message names. Other listeners open what isn't of this page. */
    openEntityRef(kind: unknown, id: unknown): void {
      const team = selectedTeam.get();
      if (!team || typeof id !== 'string' || !isShown.get()) return;
      const shown = { isDetail: true, tab: 'conversation' } as const;
      if (kind === 'agent') {
        const member = findMemberOf(team, id);
        if (!member) return;
        // The lead's conversation has a value of its own, so a reference to the lead must not
        // become an `agent` conversation with the lead's member id.
        go({ ...shown, conversation: member.isLead ? WITH_LEAD : { type: 'agent', memberId: member.id } });
      } else if (kind === 'task') {
        // A message may name a task by id or by title. The first match wins, so of two tasks with
        // the same title the earlier one counts, and what opens is its goal.
        const task = store.tasks.get().find((known) => known.id === id || known.title === id);
        if (task) openGoal(task.goalId);
      } else if (kind === 'team' && id === team.id) go(shown);
    },

    applyChangedTeam(team: Team): void {
      // The changed record goes in at once; the list is then read anew without anybody waiting for
      // it.
      catalogue.putTeam(team);
      void catalogue.read();
    },

    rename: editing.rename,
    beginRename: editing.beginRename,
    cancelRename: editing.cancelRename,
    setRenameDraft: editing.setRenameDraft,
    saveRename: editing.saveRename,

    /** Rejects with what the dialog shows. */
    async createGroup(input: Omit<TeamCreateInput, 'spaceId'>): Promise<void> {
      // A rejected creation skips the opening and passes on to the caller.
      openTeam(await editing.createGroup(input));
    },

    // Unlike `createGroup`, a rejection by the store doesn't reach the caller: its message lands
    // in the same `error` that the editing uses, which is emptied first.
    async startNewLeadConversation(): Promise<void> {
      editing.error.set('');
      executionTaskPanel.close();
      await store.startNewConversation().catch((failure) => editing.error.set(formatErrorMessage(failure)));
    },

    /** Begins to follow the daemon and the address; the answer ends that. */
    start(): () => void {
      void liveActions.readWaiting();
      const removals = [
        catalogue.stop,
        catalogue.teams.subscribe(projectUnreadStore.setTeams),
        navigation.start(),
        followSelectedGroup(),
        // The board has a field of its own for a new name.
        computed(view, ({ isDetail }) => isDetail).listen(editing.cancelRename),
        followPrewarming(),
        store.isListed.listen((isListed) => isListed && navigation.openUnreadGroup()),
        followEntityTitles(spaceId, catalogue, store, selectedTeam),
        onChatStreamEvent(liveActions.follow),
        // Deleted groups, members and jobs take their marks along, also while another page shows.
        onProjectEventChanged(({ action = '' }) => {
          // Matches by beginning, so `team.member` with any ending counts, while `team.updated`
          // doesn't. An event without an action is tested as empty text and ignored.
          if (/^team\.(?:deleted|member)/.test(action)) readBesideOthers();
        }),
        onPossibleChange(readBesideOthers),
        onUnannouncedChange(() => {
          // On the overview, or with no group chosen, there is no single group to read.
          const { isDetail, teamId } = view.get();
          if (isDetail && teamId) catalogue.scheduleRead(teamId);
        }),
        ...[catalogue.teams, catalogue.experts, store.profiles].map((known) =>
          known.subscribe(liveActions.publish),
        ),
        onDaemonReconnected(liveActions.readAnew),
        ...[spaceTeams(spaceId), spaceAgents(spaceId), spaceSettingsRead, providerList, textCatalog].map(
          (read) => readWhile(isShown, read),
        ),
        // A group may vanish without a word, as when the daemon was away.
        catalogue.teams.listen((teams, previous = []) => {
          // Compares by id, because a read may bring new objects for the same groups. From a, b, c
          // to a, c only b is removed; an added group causes nothing.
          const ids = new Set(teams.map(({ id }) => id));
          for (const { id } of previous) if (!ids.has(id)) removeDeletedTeam(id);
        }),
      ];
      // Runs the removals in the order of the list, so the catalogue stops first. A new entry must
      // be a function that undoes its own subscription.
      return () => {
        for (const remove of removals) remove();
      };
    },
  };
}

export type WorkPageController = ReturnType<typeof createWorkPageController>;
