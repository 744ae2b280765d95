/*
 * Draws the row of icon buttons that opens the application's menu, steps through the history and
 * folds the page's side list. The route only decides whether the last button exists and which
 * panel it folds; the history buttons take their state from the shared navigation store. All of
 * them go through one wrapper, which gives them the same look and uses the label both as tip and
 * as accessible name.
 */
import { useStore } from '@nanostores/react';
import { ChevronLeft, ChevronRight, type LucideIcon, Menu, PanelLeft } from 'lucide-react';
import { isDesktopBridgeAvailable } from '../data/bridge_access';
import { tipOf } from '../design/element_tips';
import { handFocusTo } from '../design/focus_handover';
import { PlainButton, type PlainButtonProps } from '../design/plain_button';
import { toggleApplicationMenu } from './application_menu';
import { goBack, goForward, navigationHistory } from './navigation_history';
import { usePanelCollapsed } from './panels/panel_hooks';
import { togglePanelCollapsed } from './panels/panel_sizes';
import { useShellTexts } from './shell_texts';

interface ControlProps
  extends Pick<PlainButtonProps, 'testid' | 'disabled' | 'onClick' | 'onMouseDown' | 'aria-expanded'> {
  label: string;
  icon: LucideIcon;
}

/**
 * The icon is renamed with a capital because JSX takes a lower-case tag for an HTML element.
 */
function Control({ label, icon: Icon, ...rest }: ControlProps) {
  return (
    <PlainButton
      data-desktop-no-drag
      variant="ghost"
      size="icon-sm"
      aria-label={label}
      className="min-h-control-sm min-w-control-sm"
      {...tipOf(label)}
      {...rest}
    >
      <Icon aria-hidden />
    </PlainButton>
  );
}

/** The list beside the page's content that the user can put away. */
function findSideList(routeId: string): string | null {
  // The result is a panel id, not a route id: "agents" has a list of its own, while "assets" and
  // "extensions" share one id. Other routes get null and therefore no toggle.
  if (routeId === 'agents') return 'agents-list';
  return routeId === 'assets' || routeId === 'extensions' ? 'nav-secondary' : null;
}

/**
 * A component of its own because its hook needs a panel id, and hooks can't be called
 * conditionally in the parent.
 */
function SideListToggle({ panelId }: { panelId: string }) {
  const texts = useShellTexts();
  const isCollapsed = usePanelCollapsed(panelId);
  return (
    <Control
      testid="sidebar-panel-toggle"
      label={isCollapsed ? texts.expandSideList : texts.collapseSideList}
      icon={PanelLeft}
      aria-expanded={!isCollapsed}
      onClick={() => {
        togglePanelCollapsed(panelId);
        // The name is this button's own testid, so the two strings must change together.
        handFocusTo('sidebar-panel-toggle');
      }}
    />
  );
}

/** Opens the application's menu. */
export function MenuButton() {
  // Read before the early return, since React needs the same hooks in the same order at each
  // render.
  const texts = useShellTexts();
  if (!isDesktopBridgeAvailable()) return null;
  return (
    <Control
      testid="window-menu"
      label={texts.menu}
      icon={Menu}
      // The focus stays with the element that the menu's commands are for.
      onMouseDown={(event) => event.preventDefault()}
      onClick={toggleApplicationMenu}
    />
  );
}

export function WindowControls({ routeId }: { routeId: string }) {
  const texts = useShellTexts();
  // Unlike the router's "back", these buttons have no route to fall back on; they are disabled
  // when the store reports nowhere to go.
  const { canGoBack, canGoForward } = useStore(navigationHistory);
  const sideList = findSideList(routeId);
  return (
    <div className="flex items-center text-muted-foreground">
      <MenuButton />
      <Control
        testid="window-history-back"
        label={texts.back}
        icon={ChevronLeft}
        disabled={!canGoBack}
        onClick={goBack}
      />
      <Control
        testid="window-history-forward"
        label={texts.forward}
        icon={ChevronRight}
        disabled={!canGoForward}
        onClick={goForward}
      />
      {sideList && <SideListToggle panelId={sideList} />}
    </div>
  );
}
