/*
 * Draws the analytics page: tab strip, range and refresh controls, filters, a notice about missing
 * figures and the body of the chosen tab. The page component creates one screen object per mount,
 * starts it in an effect and subscribes to its state. The parts below receive that object and the
 * state as props and answer clicks by calling the screen, which changes the state and so draws
 * them again. The components here keep no usage data of their own.
 */
import { useStore } from '@nanostores/react';
import { ChartColumn, TriangleAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import { LoadingLine } from '../design/loading_line';
import { Tabs, TabsContent, TabsList, TabsTrigger } from '../design/tabs';
import { clearRouteBreadcrumb, setRouteBreadcrumb } from '../stores/route_breadcrumbs';
import { useMessages } from '../texts/message_formatter';
import { type AnalyticsScreen, type AnalyticsState, createAnalyticsScreen } from './analytics_screen';
import { createAnalyticsSurroundings } from './analytics_surroundings';
import { analyticsTabs } from './analytics_tabs';
import { useAnalyticsTexts } from './analytics_texts';
import { ContextAnalyticsPanel } from './context/context_tab';
import { FeedbackPanel } from './feedback/feedback_tab';
import { RangePicker } from './header/range_picker';
import { RefreshControls } from './header/refresh_controls';
import { UsageFilters } from './header/usage_filters';
import { ModelsTab } from './models/models_tab';
import { PerformancePanel } from './performance/panel/performance_tab';
import { SkillStatsPanel } from './skills/skills_tab';
import { ToolStatsPanel } from './tools/tools_tab';

/**
 * The page reads the state once per drawing and passes it on beside the screen, so the parts of
 * one drawing agree with each other.
 */
interface ScreenProps {
  screen: AnalyticsScreen;
  state: AnalyticsState;
}

/**
 * The performance tab gets two segments, its own label, which leads back to the application scope,
 * and the label of the current scope. Other tabs get one segment without a click.
 */
function useBreadcrumb({ screen, state: { tab, scope } }: ScreenProps): void {
  const texts = useAnalyticsTexts();
  useEffect(() => {
    const isPerformance = tab === 'performance_statistic';
    setRouteBreadcrumb('data', {
      onRootClick: screen.showModels,
      segments: [
        { label: texts.tabs[tab], ...(isPerformance && { onClick: screen.showApplication }) },
        ...(isPerformance ? [{ label: texts[scope] }] : []),
      ],
    });
  }, [screen, tab, scope, texts]);
  // Kept apart from the effect above because its empty dependency list makes it run only on
  // unmount. As a cleanup of that effect it would clear the breadcrumb at each change of tab or
  // scope.
  useEffect(() => () => clearRouteBreadcrumb('data'), []);
}

/**
 * Must stand inside Tabs, which the tab list and its triggers belong to. The range picker shows on
 * each tab, as the performance panel takes the window too; the refresh controls are left out there
 * because that tab reads no usage.
 */
function Header({ screen, state }: ScreenProps) {
  const t = useMessages();
  const texts = useAnalyticsTexts();
  return (
    <header
      data-testid="data-analytics-header"
      className="scrollbar-gutter-stable flex shrink-0 flex-wrap items-center justify-between gap-x-panel gap-y-item-gap overflow-hidden border-border-subtle border-b px-layout-pad pt-stack pb-card-gap"
    >
      <h1 data-testid="data-analytics-title" className="sr-only">
        <ChartColumn aria-hidden />
        {t('nav.data')}
      </h1>
      <p data-testid="data-analytics-subtitle" className="sr-only">
        {texts.subtitle}
      </p>
      <div data-testid="data-top-tabs">
        <TabsList aria-label={texts.tabStrip}>
          {analyticsTabs.map(({ id, testid }) => (
            <TabsTrigger key={id} value={id} testid={testid} className="px-card-compact">
              {texts.tabs[id]}
            </TabsTrigger>
          ))}
        </TabsList>
      </div>
      <div className="flex flex-wrap items-center gap-x-panel gap-y-item-gap">
        <RangePicker
          range={state.range}
          onRangeChange={screen.setRange}
          onCustomRange={screen.applyCustomRange}
        />
        {state.tab !== 'performance_statistic' && (
          <RefreshControls
            interval={state.refreshInterval}
            isLoading={state.isLoading}
            onIntervalChange={screen.setRefreshInterval}
            onRefresh={screen.refresh}
          />
        )}
      </div>
    </header>
  );
}

/** Says that the figures aren't there, or aren't the newest. */
function UsageNotice({ state }: { state: AnalyticsState }) {
  const texts = useAnalyticsTexts();
  const { isLoading, hasLoaded, failure, records } = state;
  // While figures are loading, the tab body shows a loading line instead, so the notice keeps
  // quiet.
  if (isLoading || !hasLoaded) return null;
  // A failure is told even when older figures are still on show. Without one, only an unavailable
  // store brings up the notice, with the general text.
  if (!failure && records.overview.storeStatus !== 'unavailable') return null;
  return (
    <p
      role="status"
      data-testid="data-usage-unavailable"
      className="flex items-center gap-item-gap rounded-lg border border-warning/dim bg-warning-muted px-card-compact py-card-pad-sm text-sm text-warning-foreground-aa"
    >
      <TriangleAlert aria-hidden className="size-icon-sm shrink-0" />
      <span className="min-w-none select-text break-words">{failure ?? texts.unavailable}</span>
    </p>
  );
}

function TabBody({ screen, state }: ScreenProps) {
  const texts = useAnalyticsTexts();
  const { tab, records, range, window, filters, isLoading, selectedTool, selectedSession } = state;
  // No figure counts as zero before it is known.
  if (tab !== 'performance_statistic') {
    // isLoading is set only while there are no figures to keep, so a refresh in the background
    // doesn't replace the charts with this line.
    if (isLoading) return <LoadingLine>{texts.reading[tab]}</LoadingLine>;
    // The notice above already says that the store is unavailable; charts here would show zeros as
    // if they had been measured.
    if (records.overview.storeStatus === 'unavailable') return null;
  }
  switch (tab) {
    case 'model_statistic':
      return <ModelsTab records={records} range={range} window={window} />;
    case 'context_statistic':
      // The histories belong to the screen, not to this panel, so they outlive the panel when
      // another tab takes its place.
      return (
        <ContextAnalyticsPanel
          records={records}
          filters={filters}
          histories={screen.histories}
          selectedSession={selectedSession}
          onSelectSession={screen.selectSession}
          onSelectTool={screen.inspectTool}
        />
      );
    case 'tool_call_statistic':
      return (
        <ToolStatsPanel records={records} selectedTool={selectedTool} onSelectTool={screen.selectTool} />
      );
    case 'skill_statistic':
      return <SkillStatsPanel records={records} />;
    case 'feedback_statistic':
      // The panel gets its reports only as props, so a resolved one leaves the list through the
      // refresh that onResolved starts.
      return (
        <FeedbackPanel
          feedbacks={records.breakdown.feedbacks}
          onInspectTool={screen.inspectTool}
          onResolved={screen.refresh}
        />
      );
    case 'performance_statistic':
      // Spreading the window passes its bounds as separate props, fromUnixMs and toUnixMs.
      return (
        <PerformancePanel range={range} {...window} scope={state.scope} onScopeChange={screen.setScope} />
      );
  }
}

export function DataAnalyticsPage() {
  // The initialiser function runs once per mount. Calling createAnalyticsScreen directly in the
  // body would make a new screen at each drawing and lose the chosen tab and filters.
  const [screen] = useState(() => createAnalyticsScreen(createAnalyticsSurroundings()));
  // start returns the function that stops the screen, and React runs it as the effect's cleanup.
  useEffect(() => screen.start(), [screen]);
  const state = useStore(screen.state);
  const { tab, records, filters } = state;
  useBreadcrumb({ screen, state });
  return (
    <Tabs
      testid="data-analytics-view"
      value={tab}
      onValueChange={(value) => {
        // The tabs report a value that isn't typed as a tab id. Looking it up gives selectTab a
        // known id and ignores anything else.
        const chosen = analyticsTabs.find(({ id }) => id === value);
        if (chosen) screen.selectTab(chosen.id);
      }}
      className="h-full min-h-none gap-none"
    >
      <Header screen={screen} state={state} />
      <TabsContent
        // Another tab begins at its top.
        key={tab}
        value={tab}
        className="scrollbar-gutter-stable flex min-h-none flex-1 flex-col gap-panel overflow-y-auto px-layout-pad py-panel"
      >
        {tab !== 'feedback_statistic' && tab !== 'performance_statistic' && (
          <UsageFilters breakdown={records.breakdown} filters={filters} onFilterChange={screen.setFilter} />
        )}
        {tab !== 'performance_statistic' && <UsageNotice state={state} />}
        <TabBody screen={screen} state={state} />
      </TabsContent>
    </Tabs>
  );
}

export default DataAnalyticsPage;
