/*
 * Renders the assistant and the work screen side by side and hides the one that isn't on show, so
 * that neither loses its state on navigation. The shell's mountedPanes decide what exists at all,
 * the current route decides what is visible. Each pane follows the loading of its page and shows a
 * skeleton or a failure until that is ready.
 */
import { useStore } from '@nanostores/react';
import { memo, type ReactNode } from 'react';
import { PageShown } from '../design/page_shown';
import { UnsavedWorkArea } from '../design/use_unsaved_work';
import { toKeepAliveRouteId } from '../navigation/active_route';
import { router } from '../navigation/router';
import type { FetchedPage } from './fetched_page';
import { RouteSkeleton } from './route_skeleton';
import { ScreenBoundary, ScreenFailure } from './screen_failure';
import type { Shell } from './shell';

type KeptRouteId = 'assistant' | 'work';

interface PaneProps {
  routeId: KeptRouteId;
  isShown: boolean;
  children: ReactNode;
}

/**
 * Hides its content by a class and doesn't unmount it, which is what keeps the state. The boundary
 * sits inside each pane, so a render error in one screen leaves the other standing.
 */
function Pane({ routeId, isShown, children }: PaneProps) {
  return (
    <div
      data-testid={`kept-pane-${routeId}`}
      aria-hidden={!isShown}
      className={isShown ? 'flex h-full min-h-none flex-col' : 'hidden'}
    >
      <UnsavedWorkArea value={routeId}>
        <PageShown value={isShown}>
          <ScreenBoundary routeId={routeId}>{children}</ScreenBoundary>
        </PageShown>
      </UnsavedWorkArea>
    </div>
  );
}

/** Until the page is there. */
function PageOnItsWay({ routeId, page }: { routeId: KeptRouteId; page: FetchedPage<never> }) {
  // Both callers handle 'ready' themselves, so whatever hasn't failed is still loading.
  if (page.status === 'failed') return <ScreenFailure routeId={routeId} message={page.message} />;
  return (
    <div className="p-layout-pad">
      <RouteSkeleton />
    </div>
  );
}

/**
 * The memo keeps a change of route from rendering the page again: the shell prop stays the same,
 * and news comes through the store.
 */
const AssistantPane = memo(function AssistantPane({ shell }: { shell: Shell }) {
  const page = useStore(shell.keptPages.assistant.page);
  return page.status === 'ready' ? <page.Page /> : <PageOnItsWay routeId="assistant" page={page} />;
});

const WorkPane = memo(function WorkPane({ shell }: { shell: Shell }) {
  const page = useStore(shell.keptPages.work.page);
  const { workSelection } = shell;
  const teamId = useStore(workSelection.teamId);
  const createTeamOpen = useStore(workSelection.createTeamOpen);
  const activeSpaceId = useStore(shell.activeSpaceId);
  // Stands below all the store hooks, so their order holds when the page turns from loading to
  // ready.
  if (page.status !== 'ready') return <PageOnItsWay routeId="work" page={page} />;
  return (
    <page.Page
      activeSpaceId={activeSpaceId}
      teamId={teamId}
      onTeamSelected={workSelection.selectTeam}
      createTeamOpen={createTeamOpen}
      onCreateTeamOpenChange={workSelection.setCreateTeamOpen}
    />
  );
});

/** The assistant's and the work screen: they keep their state while others show, but begin anew in another space. */
export function KeptScreens({ shell }: { shell: Shell }) {
  // On any other route neither id matches, and both mounted panes stay hidden.
  const shownId = toKeepAliveRouteId(useStore(router.currentRouteId));
  const mounted = useStore(shell.mountedPanes);
  // Part of each pane's key, so a change of space makes React drop the pane and mount a new one.
  // Going from no space to "a" turns "work:__default__" into "work:a" and starts the screen
  // afresh.
  const spaceKey = useStore(shell.activeSpaceId) ?? '__default__';
  return (
    <>
      {mounted.assistant && (
        <Pane key={`assistant:${spaceKey}`} routeId="assistant" isShown={shownId === 'assistant'}>
          <AssistantPane shell={shell} />
        </Pane>
      )}
      {mounted.work && (
        <Pane key={`work:${spaceKey}`} routeId="work" isShown={shownId === 'work'}>
          <WorkPane shell={shell} />
        </Pane>
      )}
    </>
  );
}
