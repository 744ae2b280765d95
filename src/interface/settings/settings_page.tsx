/*
 * Draws the settings screen: a sidebar for choosing and searching, and beside it the active
 * section or, during a search, the sections that match. The active section lives in a hook that
 * takes requests from the caller, the address and a window event. The query is separate state and
 * never changes the active section, so ending a search brings the former one back. Steps that may
 * take a section off the screen are handed to `unsavedWork` as callbacks first.
 */
import { useStore } from '@nanostores/react';
import { SearchX } from 'lucide-react';
import { type ComponentType, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { Button } from '../design/button';
import { EmptyState } from '../design/empty_state';
import { handFocusTo } from '../design/focus_handover';
import { unsavedWork } from '../design/unsaved_work';
import { usePanelCollapsed } from '../navigation/panels/panel_hooks';
import { parseRouteHash, spaceMemoryTabHref } from '../navigation/route_hash';
import { userPreferences } from '../stores/user_preferences_store';
import { useInLocale } from '../texts/bilingual_text';
import { useMessages } from '../texts/message_formatter';
import { AboutSection } from './about_section';
import { AdvancedSection } from './advanced_section';
import { AppearanceSection } from './appearance_section';
import { AssistantSection } from './assistant_section';
import { ContextCompactionSection } from './context/context_compaction_section';
import { DaemonSection } from './daemon_section';
import { ProfileSection } from './profile_section';
import { matchSettingsSections } from './settings_search';
import { SETTINGS_SECTIONS, type SettingsSectionId } from './settings_sections';
import { SettingsSidebar, settingsNavPanel } from './settings_sidebar';
import { ShortcutsSection } from './shortcuts_section';
import { resolveTabRequest, type TabRequestOutcome } from './tab_requests';
import { SystemUpdateSection } from './updates/system_update_section';

/**
 * Keyed by the section id type, so a section added to the table without a component here does not
 * compile.
 */
const SECTION_COMPONENTS: Readonly<Record<SettingsSectionId, ComponentType>> = {
  profile: ProfileSection,
  assistant: AssistantSection,
  appearance: AppearanceSection,
  advanced: AdvancedSection,
  shortcuts: ShortcutsSection,
  context: ContextCompactionSection,
  daemon: DaemonSection,
  about: AboutSection,
  'system-update': SystemUpdateSection,
};

/**
 * Sent on `window` as a `CustomEvent` whose `detail.tab` is a string. Senders elsewhere have to
 * use the same name.
 */
const NAVIGATE_EVENT = 'tessarin:navigate-settings-tab';

interface SettingsPageProps {
  /** The section to open on; else the address names it. */
  initialTab?: string;
  onBack?: () => void;
}

function leaveSettings(): void {
  // A length of 1 means this page is the sole history entry, and going back would do nothing; the
  // assistant screen is opened instead.
  if (window.history.length > 1) window.history.back();
  else window.location.hash = '#assistant';
}

/**
 * Reads the hash at the time of the call. An address without a tab yields an empty string, so
 * `resolveTabRequest` gets a string in either case.
 */
const readAddress = () => parseRouteHash(window.location.hash).params.tab ?? '';

/** Its own numbers are gone with a section. */
const leaveSection = (go: () => void) => unsavedWork.leave(go, ({ area }) => area === 'page');

/** The section that shows, as the caller, the address and other screens ask for it. */
function useActiveSection(initialTab?: string) {
  // The caller's tab wins, and the address is read when there is none. The source goes along as
  // the second argument, so the resolver can tell the two apart.
  const resolveOpening = () =>
    initialTab ? resolveTabRequest(initialTab, 'caller') : resolveTabRequest(readAddress(), 'address');
  // The initializer runs on the first render, so the right section is there from the start with no
  // flash of another. A request that resolves to no section opens 'profile'.
  const [activeId, setActiveId] = useState(() => resolveOpening().sectionId ?? 'profile');
  // Being an effect event, it can be called from the effects below without being one of their
  // dependencies, so a render does not make them run again.
  const follow = useEffectEvent(({ sectionId, capabilitiesTab }: TabRequestOutcome) => {
    if (sectionId) leaveSection(() => setActiveId(sectionId));
    // This kind of outcome leads out of the settings: the new hash opens a tab of the space memory
    // screen.
    if (capabilitiesTab) window.location.hash = spaceMemoryTabHref(capabilitiesTab);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new request of the caller counts.
  useEffect(() => follow(resolveOpening()), [initialTab]);
  // Subscribes once per mount. The handler reaches current values through `follow`, so the empty
  // dependency list does not leave it with stale ones.
  useEffect(() => {
    const receive = (event: Event) => {
      // Another script may send an event of this name in any shape, so anything but a string in
      // `detail.tab` is ignored.
      const tab: unknown = event instanceof CustomEvent ? event.detail?.tab : undefined;
      if (typeof tab === 'string') follow(resolveTabRequest(tab, 'event'));
    };
    window.addEventListener(NAVIGATE_EVENT, receive);
    return () => window.removeEventListener(NAVIGATE_EVENT, receive);
  }, []);
  // Hands out a wrapped setter, so that a choice in the sidebar passes the same question about
  // unsaved work as a request from outside.
  return [activeId, (next: SettingsSectionId) => leaveSection(() => setActiveId(next))] as const;
}

export function SettingsPage({ initialTab, onBack = leaveSettings }: SettingsPageProps) {
  const t = useMessages();
  const [activeId, setActiveId] = useActiveSection(initialTab);
  const [query, setQuery] = useState('');
  // Spaces alone are no search. The query itself stays untrimmed, or a space typed between two
  // words would vanish from the field.
  const isSearching = query.trim() !== '';
  // Subscribes to the preferences because the user's own names can be searched: a changed nickname
  // changes the matches at once.
  const matches = matchSettingsSections(query, useStore(userPreferences.preferences), t);
  // Filtering the table keeps the navigation order for results too. Outside a search exactly the
  // active section remains.
  const shown = SETTINGS_SECTIONS.filter(({ id }) => (isSearching ? matches[id] : id === activeId));
  // Goes into `data-collapsed` on the header, which on macOS then gets extra padding at the left
  // for the window's buttons.
  const isNavCollapsed = usePanelCollapsed(settingsNavPanel.panelId);
  const scroller = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another section begins at its top.
  useLayoutEffect(() => {
    // The scrolling element stays the same from section to section, so its offset would carry
    // over. A layout effect resets it before the browser paints.
    scroller.current?.scrollTo(0, 0);
  }, [activeId]);
  // The buttons that clear it go with it.
  const clearSearch = () => {
    setQuery('');
    // The same string as the `testid` of the sidebar's search input; the two have to change
    // together.
    handFocusTo('settings-search-input');
  };
  const inLocale = useInLocale();
  const describeResults = (wanted: string) =>
    inLocale({ zh: `“${wanted}”的搜索结果`, en: `Results for “${wanted}”` });
  const activeTitle = SETTINGS_SECTIONS.find(({ id }) => id === activeId)?.titleKey;

  return (
    <div className="flex h-full min-h-none bg-background">
      <SettingsSidebar
        highlightedIds={shown.map(({ id }) => id)}
        query={query}
        // The first letter may already take the section away.
        onQueryChange={(text) => (isSearching ? setQuery(text) : leaveSection(() => setQuery(text)))}
        onClear={clearSearch}
        onSelect={(id) => {
          // Choosing a section also ends a search, as otherwise the matches would go on showing in
          // place of the chosen section.
          setActiveId(id);
          clearSearch();
        }}
        onBack={onBack}
      />
      <main className="flex min-w-none flex-1 flex-col">
        <header
          data-desktop-drag
          className="scrollbar-gutter-stable flex h-header-h shrink-0 select-none overflow-hidden items-center px-layout-pad data-[collapsed=true]:group-data-[os=macos]/window:pl-traffic-light"
          data-collapsed={isNavCollapsed}
        >
          <div className="mx-auto w-full max-w-prose">
            {/* A section's first card has its title in sight already. */}
            <h1
              data-desktop-no-drag
              className={isSearching ? 'inline truncate font-semibold text-sm' : 'sr-only'}
            >
              {isSearching ? describeResults(query.trim()) : activeTitle && t(activeTitle)}
            </h1>
          </div>
        </header>
        <div
          ref={scroller}
          className="scrollbar-gutter-stable flex min-h-none flex-1 flex-col overflow-y-auto px-layout-pad pt-card-pad-sm pb-layout-pad"
        >
          {shown.length > 0 ? (
            <div className="mx-auto flex w-full max-w-prose flex-col gap-panel">
              {shown.map(({ id }) => {
                // JSX takes a lowercase tag for an HTML element, hence the capitalised variable.
                const Section = SECTION_COMPONENTS[id];
                // Keyed by id, so a section that still matches after the next letter stays mounted
                // and keeps its state.
                return <Section key={id} />;
              })}
            </div>
          ) : (
            <EmptyState
              testid="settings-no-matches"
              icon={SearchX}
              heading={t('workspaceResources.noMatchesTitle')}
              hint={t('workspaceResources.noMatchesBody')}
            >
              <Button variant="outline" size="sm" testid="settings-empty-clear-search" onClick={clearSearch}>
                {t('workspaceResources.clearSearch')}
              </Button>
            </EmptyState>
          )}
        </div>
      </main>
    </div>
  );
}

export default SettingsPage;
