/*
 * Draws the column of section buttons, with the logo above them and the daemon and settings
 * buttons below. Which section is marked comes from the shell's rail section, whereas the two
 * lower buttons compare the active route itself. A click only asks the shell to navigate; the
 * marks follow when the stores and the route passed in have changed. Two unread stores feed the
 * badges of the work and agents buttons.
 */
import { useStore } from '@nanostores/react';
import {
  BarChart3,
  Bot,
  Box,
  Brain,
  Briefcase,
  type LucideIcon,
  MessageCircle,
  Puzzle,
  Settings,
} from 'lucide-react';
import type { ReactNode } from 'react';
import { BrandLogo } from '../design/brand_logo';
import { tipOf } from '../design/element_tips';
import { UnreadIndicator } from '../design/unread_indicator';
import { useShellTexts } from '../navigation/shell_texts';
import { agentUnreadStore } from '../stores/agent_unread_store';
import { projectUnreadStore } from '../stores/project_unread_store';
import { useWindowMessages } from '../texts/window_messages';
import type { Shell } from './shell';

interface SectionButtonProps {
  testid: string;
  /**
   * The component itself, not an element, so that SectionButton sets the size and stroke alike for
   * its icons.
   */
  icon: LucideIcon;
  label: string;
  /** How the selected section is told to assistive technology; absent while it isn't selected. */
  current: 'page' | 'true' | undefined;
  /**
   * Only put out as data-route. Where the button leads is up to onClick, so the two have to be
   * kept in step by hand.
   */
  route?: string;
  onClick(): void;
  children?: ReactNode;
}

/**
 * The selected look hangs on the mere presence of aria-current, so 'page' and 'true' look alike.
 * React leaves the attribute out for undefined, while the string 'false' would still paint the
 * button as selected. The children sit in the relative span, which places a badge against the icon
 * and not against the whole button.
 */
function SectionButton({ testid, icon: Icon, label, current, route, onClick, children }: SectionButtonProps) {
  return (
    <button
      type="button"
      data-testid={testid}
      data-route={route}
      aria-current={current}
      onClick={onClick}
      className="flex w-full flex-col items-center gap-micro rounded-lg py-control-tight font-medium text-2xs text-muted-foreground transition-colors hover:bg-muted/emphasis hover:text-foreground aria-[current]:bg-accent-soft aria-[current]:text-accent-foreground"
    >
      <span className="relative">
        <Icon aria-hidden strokeWidth={1.75} className="size-icon-md" />
        {children}
      </span>
      <span className="max-w-full truncate">{label}</span>
    </button>
  );
}

/**
 * Positioned absolutely, so a badge that comes or goes moves neither icon nor label. It is hidden
 * from assistive technology, which therefore hears nothing of unread work from this button.
 */
function UnreadBadge({ show, testId }: { show: boolean; testId: string }) {
  return (
    <span aria-hidden data-rail-unread-badge className="-top-stack -right-item-gap absolute">
      <UnreadIndicator variant="badge" show={show} testId={testId} />
    </span>
  );
}

/** The narrow column of sections at the window's left. */
export function NavIconRail({ shell, activeRouteId }: { shell: Shell; activeRouteId: string }) {
  const formatMessage = useWindowMessages();
  const texts = useShellTexts();
  // Section ids aren't route ids: 'capabilities' is reached by the route 'space-memory' and
  // 'plugins' by 'extensions'. Comparisons below need the section id, navigateToRoute the route
  // id.
  const section = useStore(shell.railSection);
  // Only whether there is something unread counts, not how much: with three unread teams the work
  // button gets one badge, and none while 'work' is the marked section.
  const hasUnreadProject = useStore(projectUnreadStore.unreadTeams).size > 0;
  const hasUnreadAgent = useStore(agentUnreadStore.anyUnread);
  // May be empty. Then the daemon button is left out, and the plugins button navigates without
  // asking for the catalogue.
  const parts = useStore(shell.parts);
  const { navigateToRoute } = shell;

  // The last group has an automatic top margin, which holds it at the bottom while there is room.
  // In a low window the whole column scrolls instead.
  return (
    <nav
      data-testid="nav-icon-rail"
      aria-label={texts.sections}
      className="flex h-full w-sidebar-collapsed shrink-0 select-none flex-col gap-stack overflow-y-auto px-item-gap-xs pb-card-pad-sm group-data-[os=macos]/window:pt-header-h"
    >
      <div data-desktop-drag className="flex h-header-h shrink-0 items-center justify-center">
        <BrandLogo withTile />
      </div>
      <SectionButton
        testid="nav-assistant-button"
        icon={MessageCircle}
        label={formatMessage('nav.assistant')}
        current={section === 'assistant' ? 'page' : undefined}
        onClick={() => navigateToRoute('assistant')}
      />
      <SectionButton
        testid="nav-assets-button"
        icon={Box}
        label={texts.assets}
        current={section === 'assets' ? 'true' : undefined}
        onClick={() => navigateToRoute('assets')}
      />
      <SectionButton
        testid="nav-work-button"
        icon={Briefcase}
        label={texts.projects}
        current={section === 'work' ? 'true' : undefined}
        onClick={() => navigateToRoute('work')}
      >
        <UnreadBadge show={hasUnreadProject && section !== 'work'} testId="nav-work-unread-dot" />
      </SectionButton>
      <SectionButton
        testid="nav-agents-button"
        icon={Bot}
        label={texts.agents}
        route="agents"
        current={section === 'agents' ? 'page' : undefined}
        onClick={() => navigateToRoute('agents')}
      >
        <UnreadBadge show={hasUnreadAgent && section !== 'agents'} testId="nav-agents-unread-dot" />
      </SectionButton>
      <SectionButton
        testid="nav-space-memory-button"
        icon={Brain}
        label={formatMessage('nav.spaceMemory')}
        current={section === 'capabilities' ? 'page' : undefined}
        onClick={() => navigateToRoute('space-memory')}
      />
      <SectionButton
        testid="nav-plugins-button"
        icon={Puzzle}
        label={texts.plugins}
        route="extensions"
        current={section === 'plugins' ? 'page' : undefined}
        onClick={() => {
          // Asked for before the navigation, so the choice is already made when the route changes.
          parts?.extensionList.showCatalogue();
          navigateToRoute('extensions');
        }}
      />
      <SectionButton
        testid="nav-data-button"
        icon={BarChart3}
        label={formatMessage('nav.data')}
        route="data"
        current={section === 'data' ? 'page' : undefined}
        onClick={() => navigateToRoute('data')}
      />

      <div className="mt-auto flex flex-col items-center gap-stack">
        {parts && (
          <parts.DaemonButton
            isActive={activeRouteId === 'daemon'}
            onClick={() => navigateToRoute('daemon')}
          />
        )}
        <button
          type="button"
          data-testid="space-settings-trigger"
          aria-label={texts.settings}
          aria-current={activeRouteId === 'settings' ? 'page' : undefined}
          onClick={() => navigateToRoute('settings')}
          className="flex size-control-lg items-center justify-center rounded-lg text-muted-foreground transition-colors hover:bg-muted/emphasis hover:text-foreground"
          {...tipOf(formatMessage('nav.spaceSettings'), 'right')}
        >
          <Settings aria-hidden strokeWidth={1.75} className="size-icon-md" />
        </button>
      </div>
    </nav>
  );
}
