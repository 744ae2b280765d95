import { atom, computed, readonlyType } from 'nanostores';
import type { Team } from '../../../shared/api/team_records';
import {
  type GroupConversation,
  isSameView,
  paramsOfView,
  viewOfParams,
  WITH_LEAD,
  type WorkView,
} from '../../groups/work_view';
import { activeRoute } from '../../navigation/active_route';
import { buildRouteHash } from '../../navigation/route_hash';
import { router } from '../../navigation/router';
import { projectUnreadStore } from '../../stores/project_unread_store';
import type { GroupCatalogue } from './group_catalogue';
import type { SessionResumeStore } from './session_resume';

const ROUTE = 'work';

/** The address that the page itself has written last: another space's page must not follow it. */
let lastWrittenHash: string | null = null;

function replaceAddress(hash: string): void {
  const { location, history } = window;
  lastWrittenHash = hash;
  if (location.hash === hash) return;
  history.replaceState(history.state, '', `${location.pathname}${location.search}${hash}`);
  window.dispatchEvent(new HashChangeEvent('hashchange'));
}

/** The group, tab and conversation that the work page shows, in step with the address. */
export function createWorkNavigation(catalogue: GroupCatalogue, resume: SessionResumeStore) {
  const view = atom<WorkView>({
    isDetail: false,
    teamId: null,
    tab: 'conversation',
    conversation: WITH_LEAD,
  });
  const selectedTeam = computed(
    [catalogue.teams, view],
    (teams, { teamId }) => teams.find(({ id }) => id === teamId) ?? null,
  );
  /** The page is in sight. */
  const isShown = computed(activeRoute.keepAliveId, (id) => id === ROUTE);
  /** The window has begun with the board, and has shown nothing else since. */
  let isBeginning = true;
  /** In it something was said before the window began. */
  let unreadId: string | undefined;

  function setView(next: WorkView): void {
    if (next.isDetail) isBeginning = false;
    if (!isSameView(view.get(), next)) view.set(next);
  }

  /**
   * Shows something else because the user wants it, which "back" takes back. Whoever has gone to another page meanwhile
   * stays there.
   */
  function go(changes: Partial<WorkView>): void {
    setView({ ...view.get(), ...changes });
    if (view.get().isDetail) resume.write(view.get());
    if (!isShown.get()) return;
    const params = paramsOfView(view.get(), selectedTeam.get());
    lastWrittenHash = buildRouteHash(ROUTE, params);
    router.navigate(ROUTE, params);
  }

  /** Shows what the page has found out by itself: that moves nobody to another tab or page, and "back" ignores it. */
  function correctConversation(conversation: GroupConversation): void {
    setView({ ...view.get(), conversation });
    if (!view.get().isDetail) return;
    resume.write(view.get());
    if (isShown.get()) replaceAddress(buildRouteHash(ROUTE, paramsOfView(view.get(), selectedTeam.get())));
  }

  /** Corrects what shows, which leaves no trace in the history. */
  function leaveGroup(): void {
    setView({ isDetail: false, teamId: null, tab: 'conversation', conversation: WITH_LEAD });
    if (isShown.get()) replaceAddress(buildRouteHash(ROUTE));
  }

  function followAddress(): void {
    if (router.currentRouteId.get() !== ROUTE) {
      isBeginning = false;
      return;
    }
    const params = router.currentParams.get();
    const { teamId = null } = params;
    const team = catalogue.findTeam(teamId);
    setView(viewOfParams(view.get(), params, team));
    if (teamId && !team && catalogue.isLoaded.get()) void lookForGroup(teamId);
  }

  /** A group that the address names may be newer than the list; the board shows when it isn't there at all. */
  async function lookForGroup(teamId: string): Promise<void> {
    await catalogue.read();
    const isMissing = !catalogue.error.get() && !catalogue.findTeam(teamId);
    if (isMissing && view.get().isDetail && view.get().teamId === teamId) leaveGroup();
  }

  /** Selects a group as soon as there are any, so that its conversations are there when it is opened. */
  function selectKnownGroup(teams: readonly Team[]): void {
    const { teamId: selectedId, isDetail } = view.get();
    if (isDetail || teams.some(({ id }) => id === selectedId)) return;
    unreadId = teams.find(({ id }) => projectUnreadStore.unreadTeams.get().has(id))?.id;
    const last = resume.read();
    const resumed = !unreadId && last && teams.some(({ id }) => id === last.teamId) ? last : null;
    const { tab, conversation } = resumed ?? { tab: 'conversation', conversation: WITH_LEAD };
    const teamId = unreadId ?? resumed?.teamId ?? teams[0]?.id ?? null;
    setView({ isDetail: false, teamId, tab, conversation });
  }

  const openTeam = ({ id }: Team) =>
    go({ isDetail: true, teamId: id, tab: 'conversation', conversation: WITH_LEAD });

  return {
    view: readonlyType(view),
    selectedTeam,
    isShown,
    isGroupOpen: computed([isShown, view], (isInSight, { isDetail }) => isInSight && isDetail),
    go,
    openTeam,
    correctConversation,
    leaveGroup,

    /** Only now the members are known that the address may name. */
    findAddressee({ id }: Team): void {
      if (router.currentParams.get().teamId === id) followAddress();
    },

    backToOverview: () => go({ isDetail: false }),

    /** The selected group can be read now: with something new from before the window it opens, until the user does something. */
    openUnreadGroup(): void {
      const hasActed = ['keydown', 'pointerdown'].some((name) => performance.eventCounts.get(name));
      const team = selectedTeam.get();
      if (team && team.id === unreadId && isBeginning && !hasActed) openTeam(team);
      unreadId = undefined;
    },

    /** Begins to follow the address; the answer ends that. */
    start(): () => void {
      // The address was written for a group of another space.
      if (window.location.hash && window.location.hash === lastWrittenHash) {
        replaceAddress(buildRouteHash(ROUTE));
      }
      const removals = [
        router.currentRouteId.listen(followAddress),
        router.currentParams.subscribe(followAddress),
        catalogue.isLoaded.listen(followAddress),
        catalogue.teams.subscribe(selectKnownGroup),
      ];
      return () => {
        for (const remove of removals) remove();
      };
    },
  };
}
