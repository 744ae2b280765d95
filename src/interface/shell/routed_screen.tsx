/*
 * Draws what the shell's screen store holds: the page, a skeleton, a failure or a placeholder. One
 * wrapper is for a page in the content area, the other for a page that fills the window; both
 * leave the choice to RoutedContent.
 */
import { useStore } from '@nanostores/react';
import { joinClasses } from '../design/join_classes';
import { RouteSkeleton, WindowSkeleton } from './route_skeleton';
import { ScreenBoundary, ScreenFailure } from './screen_failure';
import { ScreenPlaceholder } from './screen_placeholder';
import type { Shell } from './shell';

/** These scroll inside. */
const OWN_SCROLL: readonly string[] = ['browser', 'agents', 'extensions', 'data', 'assets'];

interface RoutedScreenProps {
  shell: Shell;
  isFullWindow?: boolean;
}

function RoutedContent({ shell, isFullWindow = false }: RoutedScreenProps) {
  const screen = useStore(shell.screen);
  const { routeId, status } = screen;
  // Only for the failure and the placeholder, which show a back button when they get this. A ready
  // page gets leaveFullWindow in either case.
  const onBack = isFullWindow ? shell.leaveFullWindow : undefined;
  if (screen.status === 'ready') {
    // The key gives each route its own boundary. Without it, a fault caught on one route would
    // still be on show after a change to another.
    return (
      <ScreenBoundary key={routeId} routeId={routeId} onBack={onBack}>
        <screen.Page onBack={shell.leaveFullWindow} />
      </ScreenBoundary>
    );
  }
  if (screen.status === 'failed') {
    return <ScreenFailure routeId={routeId} message={screen.message} onBack={onBack} />;
  }
  if (status === 'loading') return isFullWindow ? <WindowSkeleton /> : <RouteSkeleton />;
  return <ScreenPlaceholder routeId={routeId} onBack={onBack} />;
}

export function RoutedArea({ shell, routeId }: { shell: Shell; routeId: string }) {
  // A page that scrolls by itself also gets no padding here: 'data' reaches the edges of the box,
  // while a route outside the list is padded and scrolls in it.
  const scrolls = !OWN_SCROLL.includes(routeId);
  return (
    <div
      className={joinClasses(
        'flex h-full min-h-none flex-col',
        scrolls ? 'scrollbar-gutter-stable overflow-y-auto p-layout-pad' : 'overflow-hidden',
      )}
    >
      <RoutedContent shell={shell} />
    </div>
  );
}

export function FullWindowScreen({ shell }: { shell: Shell }) {
  const { status } = useStore(shell.screen);
  // Failure and placeholder have no header, so they get a strip with the drag mark. The window
  // skeleton has its own, and a ready page must bring one.
  return (
    <div className="flex h-full flex-col">
      {(status === 'absent' || status === 'failed') && (
        <div data-desktop-drag className="h-header-h shrink-0" />
      )}
      <RoutedContent shell={shell} isFullWindow />
    </div>
  );
}
