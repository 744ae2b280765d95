import { useStore } from '@nanostores/react';
import { memo, type ReactNode } from 'react';
import { toKeepAliveRouteId } from './active_route';
import { router } from './router';
import { ScreenBoundary } from './screen_failure';
import { ScreenPlaceholder } from './screen_placeholder';
import type { Shell } from './shell';

interface PaneProps {
  routeId: 'assistant' | 'work';
  isShown: boolean;
  children: ReactNode;
}

function Pane({ routeId, isShown, children }: PaneProps) {
  return (
    <div
      data-testid={`kept-pane-${routeId}`}
      aria-hidden={!isShown}
      className={isShown ? 'flex h-full min-h-none flex-col' : 'hidden'}
    >
      <ScreenBoundary routeId={routeId}>{children}</ScreenBoundary>
    </div>
  );
}

const AssistantPane = memo(function AssistantPane({ shell }: { shell: Shell }) {
  const { assistant: AssistantPage } = shell.areas.screens.kept;
  return AssistantPage ? <AssistantPage /> : <ScreenPlaceholder routeId="assistant" />;
});

const WorkPane = memo(function WorkPane({ shell }: { shell: Shell }) {
  const { work: WorkPage } = shell.areas.screens.kept;
  const { workSelection } = shell;
  const teamId = useStore(workSelection.teamId);
  const createTeamOpen = useStore(workSelection.createTeamOpen);
  const activeSpaceId = useStore(shell.activeSpaceId);
  if (!WorkPage) return <ScreenPlaceholder routeId="work" />;
  return (
    <WorkPage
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
  const shownId = toKeepAliveRouteId(useStore(router.currentRouteId));
  const mounted = useStore(shell.mountedPanes);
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
