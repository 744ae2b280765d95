/*
 * Draws the strip above a page: a breadcrumb for the route, window controls where no secondary
 * list carries them, and either the space's name or the quick buttons. The breadcrumb joins the
 * route's title with the segments kept in the breadcrumb store, and navigation from the quick
 * buttons goes back through the shell. The quick buttons belong to the window parts that are
 * fetched later, so the header also has to draw without them.
 */
import { useStore } from '@nanostores/react';
import { useMemo } from 'react';
import { isDefaultSpaceName } from '../../shared/api/team_records';
import { joinClasses } from '../design/join_classes';
import { routeTitleKey } from '../navigation/routes';
import { useShellTexts } from '../navigation/shell_texts';
import { WindowControls } from '../navigation/window_controls';
import { routeBreadcrumbs } from '../stores/route_breadcrumbs';
import { workspaceStore } from '../stores/workspace_store';
import { useWindowMessages } from '../texts/window_messages';
import type { Shell } from './shell';
import { TopbarBreadcrumb } from './topbar_breadcrumb';

/** On these the space belongs to what the page says; the others have the quick buttons. */
const CONTEXT_ROUTES: readonly string[] = ['chat', 'assistant', 'daemon', 'work', 'agents', 'data'];

function RouteBreadcrumb({ routeId }: { routeId: string }) {
  const formatMessage = useWindowMessages();
  const texts = useShellTexts();
  // The value goes unused: the subscription makes this redraw when breadcrumbs change, since the
  // next line reads the store directly and would not notice.
  useStore(routeBreadcrumbs.all);
  const breadcrumb = routeBreadcrumbs.getRouteBreadcrumb(routeId);
  // These titles win over the one from the route's message key.
  const ownTitles: Readonly<Record<string, string>> = { agents: texts.agents, extensions: texts.plugins };
  const rootTitle = ownTitles[routeId] ?? formatMessage(routeTitleKey(routeId));
  // Keeps the same array while breadcrumb and title are unchanged, so a redraw alone hands no new
  // list down.
  const items = useMemo(() => {
    const { segments, onRootClick } = breadcrumb;
    // The root can be clicked only when something lies below it; on the root itself there is
    // nowhere to go back to.
    return [{ label: rootTitle, onClick: segments.length > 0 ? onRootClick : undefined }, ...segments];
  }, [breadcrumb, rootTitle]);
  return <TopbarBreadcrumb items={items} />;
}

/**
 * Present for screen readers only; the class hides it from sight.
 */
function SpaceName() {
  const { currentSpace } = useStore(workspaceStore.state);
  const texts = useShellTexts();
  return (
    <span data-testid="titlebar-space" className="sr-only">
      {isDefaultSpaceName(currentSpace) ? texts.defaultSpace : currentSpace}
    </span>
  );
}

interface AppHeaderProps {
  shell: Shell;
  routeId: string;
  /** Otherwise the strip above the secondary list has them. */
  hasWindowControls: boolean;
}

export function AppHeader({ shell, routeId, hasWindowControls }: AppHeaderProps) {
  // Empty until the parts are fetched. The header appears before that and gains its quick buttons
  // on the redraw this subscription brings.
  const parts = useStore(shell.parts);
  const isContextRoute = CONTEXT_ROUTES.includes(routeId);
  return (
    <header
      data-testid="app-header"
      data-desktop-drag
      className={joinClasses(
        'flex h-header-h shrink-0 select-none items-center justify-between gap-panel pr-card-compact',
        // The buttons bring room of their own, but the system's reach over the rail.
        hasWindowControls ? 'pl-card-pad-sm group-data-[os=macos]/window:pl-panel' : 'pl-panel',
      )}
    >
      <div className="flex min-w-none items-center gap-item-gap">
        {hasWindowControls && (
          <>
            <WindowControls routeId={routeId} />
            <span className="h-icon-xs w-hairline shrink-0 bg-border" />
          </>
        )}
        {isContextRoute && <SpaceName />}
        <RouteBreadcrumb routeId={routeId} />
      </div>
      {!isContextRoute && parts && <parts.HeaderQuickNav onNavigate={shell.navigateToRoute} />}
    </header>
  );
}
