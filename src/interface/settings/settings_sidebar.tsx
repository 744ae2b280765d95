/*
 * Draws the column at the side of the settings page: a way back, a search box and the section
 * buttons grouped by tier. It decides nothing about sections or search itself: query and
 * highlights come in as props, and typing and clicks go out through callbacks to the page. Width
 * and collapsed state come from the panel hooks under one panel id, which the page reads as well.
 * Collapsed, the column shrinks to a strip with the resizer.
 */
import { ArrowLeft, Search, X } from 'lucide-react';
import { Button } from '../design/button';
import { HelpTooltip } from '../design/help_tooltip';
import { IconButton } from '../design/icon_button';
import { Input } from '../design/input';
import { usePanelCollapsed, usePanelWidth } from '../navigation/panels/panel_hooks';
import { PanelResizer } from '../navigation/panels/panel_resizer';
import { useMessages } from '../texts/message_formatter';
import {
  SETTINGS_SECTIONS,
  SETTINGS_TIERS,
  type SettingsSection,
  type SettingsSectionId,
} from './settings_sections';
import { useVersions } from './use_versions';
import { formatClientKernelLine } from './versions';

/**
 * The single description of this panel: the hooks take the id and default width from it, and the
 * resizer gets it whole. `as const` keeps `side` the literal 'right' instead of any string.
 */
export const settingsNavPanel = {
  panelId: 'settings-nav',
  side: 'right',
  defaultWidth: 240,
  minWidth: 180,
  maxWidth: 460,
  collapseThreshold: 130,
} as const;

interface SettingsSidebarProps {
  /** The sections that show. */
  highlightedIds: readonly SettingsSectionId[];
  /**
   * The text as typed, spaces included; trimming is up to the page.
   */
  query: string;
  /**
   * Called with the full new text. The field changes once the page passes it back as `query`, so
   * the page can hold back the first letter while unsaved work is in question.
   */
  onQueryChange: (query: string) => void;
  onClear: () => void;
  /**
   * The page ends a running search here too.
   */
  onSelect: (id: SettingsSectionId) => void;
  onBack: () => void;
}

interface SectionButtonProps {
  section: SettingsSection;
  /**
   * During a search several buttons can be highlighted at once, one for each section found.
   */
  isHighlighted: boolean;
  /**
   * Shown by the browser on hover; the sidebar passes one for the about section, with the version
   * line.
   */
  title?: string;
  onSelect: (id: SettingsSectionId) => void;
}

function SectionButton({ section, isHighlighted, title, onSelect }: SectionButtonProps) {
  const t = useMessages();
  // `icon` is renamed with a capital because JSX would take a lowercase name for an HTML element.
  const { id, icon: Icon, titleKey, testId } = section;
  // `aria-current` serves assistive technology and styling alike: the `aria-[current]` classes
  // react to the attribute being there at all. It therefore has to be undefined, which leaves it
  // out, and not false, for the other buttons.
  return (
    <button
      type="button"
      data-testid={testId}
      title={title}
      aria-current={isHighlighted ? 'page' : undefined}
      onClick={() => onSelect(id)}
      className="group flex h-control-md w-full items-center gap-item-gap rounded-md px-card-pad-sm text-left text-muted-foreground text-sm outline-none transition-colors hover:bg-muted/emphasis hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring aria-[current]:bg-accent-soft aria-[current]:font-semibold aria-[current]:text-accent-foreground"
    >
      <Icon aria-hidden className="size-icon-sm shrink-0 group-aria-[current]:text-foreground" />
      <span className="truncate">{t(titleKey)}</span>
    </button>
  );
}

/**
 * Its props are picked from the sidebar's, so the two cannot drift apart in type.
 */
function SearchBox({
  query,
  onQueryChange,
  onClear,
}: Pick<SettingsSidebarProps, 'query' | 'onQueryChange' | 'onClear'>) {
  const t = useMessages();
  // The button for clearing depends on the raw text. Spaces alone do not count as a search for the
  // page, yet they bring the button up so that they can be removed.
  return (
    <div className="relative">
      <Search
        aria-hidden
        className="pointer-events-none absolute inset-y-0 left-card-pad-sm my-auto size-icon-xs text-muted-foreground"
      />
      <Input
        size="xs"
        testid="settings-search-input"
        aria-label={t('settings.space.searchPlaceholder')}
        placeholder={t('settings.space.searchPlaceholder')}
        className="pr-hero pl-[calc(var(--spacing-icon-xs)+var(--spacing-panel))]"
        value={query}
        onValueChange={onQueryChange}
      />
      {query !== '' && (
        <IconButton
          variant="ghost"
          size="icon-xs"
          testid="settings-search-clear"
          tip={t('workspaceResources.clearSearch')}
          className="absolute inset-y-0 right-micro my-auto min-h-none min-w-none"
          onClick={onClear}
        >
          <X aria-hidden />
        </IconButton>
      )}
    </div>
  );
}

export function SettingsSidebar({
  highlightedIds,
  query,
  onQueryChange,
  onClear,
  onSelect,
  onBack,
}: SettingsSidebarProps) {
  // All hooks of this component run before the early return below, since React needs the same
  // hooks in the same order whether the panel is collapsed or not.
  const t = useMessages();
  // The width lands in an inline style, as it is a number known at run time that no fixed class
  // could carry.
  const width = usePanelWidth(settingsNavPanel.panelId, settingsNavPanel.defaultWidth);
  const versionLine = formatClientKernelLine(useVersions(), t);

  if (usePanelCollapsed(settingsNavPanel.panelId)) {
    // The resizer stays, as the one control left in the collapsed strip.
    return (
      <aside className="relative w-card shrink-0 border-border-subtle border-r bg-card">
        <PanelResizer {...settingsNavPanel} collapsed />
      </aside>
    );
  }
  // On macOS a strip of header height comes first, which moves the back button down below the
  // window's own buttons. Further down, filtering the sections by tier keeps their order in the
  // table, so the groups need no sorting.
  return (
    <aside
      style={{ width }}
      className="relative flex shrink-0 select-none flex-col border-border-subtle border-r bg-card"
    >
      <div data-desktop-drag className="hidden h-header-h shrink-0 group-data-[os=macos]/window:block" />
      <div data-desktop-drag className="flex h-header-h shrink-0 items-center px-card-pad-sm">
        <Button
          variant="ghost"
          size="sm"
          testid="settings-back-button"
          data-desktop-no-drag
          className="min-w-none text-muted-foreground"
          onClick={onBack}
        >
          <ArrowLeft aria-hidden />
          <span className="truncate">{t('settings.space.backToApp')}</span>
        </Button>
      </div>
      <div className="px-card-compact pt-stack pb-panel">
        <SearchBox query={query} onQueryChange={onQueryChange} onClear={onClear} />
      </div>
      <nav className="flex min-h-none flex-1 flex-col gap-panel overflow-y-auto px-card-compact pb-panel">
        {SETTINGS_TIERS.map(({ id: tier, testId, heading }) => (
          <div key={tier} data-testid={testId} className="flex flex-col gap-micro">
            {heading && (
              <h2 className="flex items-center gap-control-tight px-card-pad-sm pb-stack text-muted-foreground text-xs">
                {t(heading.titleKey)}
                <HelpTooltip about={t(heading.titleKey)} content={t(heading.helpKey)} side="right" />
              </h2>
            )}
            {SETTINGS_SECTIONS.filter((section) => section.tier === tier).map((section) => (
              <SectionButton
                key={section.id}
                section={section}
                isHighlighted={highlightedIds.includes(section.id)}
                title={section.id === 'about' ? versionLine : undefined}
                onSelect={onSelect}
              />
            ))}
          </div>
        ))}
      </nav>
      <PanelResizer {...settingsNavPanel} />
    </aside>
  );
}
