/*
 * Puts the context tab together and owns its data flow. The records, the filters and the history
 * of the selected session go into `describeContext`; the calls of that view then go into
 * `diagnoseCacheMisses`, and the sections draw the two results. The selection itself lives with
 * the parent: this panel asks for changes through `onSelectSession`, once by itself on opening and
 * afterwards on clicks.
 */
import { useStore } from '@nanostores/react';
import { useEffect, useMemo, useRef } from 'react';
import type { ToolUsageRow } from '../../../shared/api/usage_records';
import type { UsageFilters, UsageRecords } from '../query/usage_cache';
import { CacheCalls } from './cache_calls';
import { CacheDiagnostics } from './cache_diagnostics';
import { diagnoseCacheMisses } from './cache_misses';
import { CacheTrajectory } from './cache_trajectory';
import { CompactionSection } from './compaction_section';
import { ContextComposition } from './context_composition';
import { ContextHero } from './context_hero';
import { ContextRankings } from './context_rankings';
import { findFullestSession, sessionIdOf, UNKNOWN_SESSION } from './context_sessions';
import { useContextTexts } from './context_texts';
import { decodeToolId } from './context_tools';
import { describeContext } from './context_view';
import { MemorySection } from './memory_section';
import type { SessionHistories } from './session_histories';

const COMPACTION_SETTINGS = '#settings?tab=context';
/** Sessions of nobody else belong to the user's first assistant. */
const FALLBACK_PROJECT = 'principal';
/**
 * One shared array instead of a fresh `[]` as the default: `byTool` is a dependency of the
 * diagnosis memo, which would otherwise run again on every render.
 */
const noTools: ToolUsageRow[] = [];

interface ContextTabProps {
  records: UsageRecords;
  filters: UsageFilters;
  histories: SessionHistories;
  selectedSession: string | null;
  onSelectSession(sessionId: string | null): void;
  onSelectTool(toolName: string): void;
}

export function ContextAnalyticsPanel(props: ContextTabProps) {
  const { records, filters, histories, selectedSession, onSelectSession } = props;
  const texts = useContextTexts();
  const { recentCalls = [], byTool = noTools, compactionStats, memoryObservability } = records.breakdown;
  // Subscribes to the store, so the panel draws again when a history arrives.
  const history = useStore(histories.histories).get(selectedSession ?? '');
  // The calls under `UNKNOWN_SESSION` share no real session, so a missing history doesn't count as
  // loading for them.
  const isReading = selectedSession !== null && selectedSession !== UNKNOWN_SESSION && history === undefined;
  // `texts` is a dependency because the view is built with it, so a change of language has to
  // rebuild it.
  const view = useMemo(
    () => describeContext({ records, chosenModelId: filters.modelId, selectedSession, history, texts }),
    [records, filters.modelId, selectedSession, history, texts],
  );
  const { calls, sessions } = view;
  // Runs on the calls of the view, not on all of `recentCalls`, so it must follow
  // `describeContext`.
  const { cards, trajectories } = useMemo(
    () =>
      diagnoseCacheMisses({
        recentCalls: calls,
        byTool,
        compactions: compactionStats?.recent ?? compactionStats?.records,
      }),
    [calls, byTool, compactionStats],
  );

  // The tab opens on the session that matters most; whoever then wants all of them has them for good.
  const hasChosen = useRef(false);
  // Just the id, a string: the effect below then doesn't run again merely because the summaries
  // were rebuilt as new objects.
  const fullest = findFullestSession(sessions)?.sessionId;
  useEffect(() => {
    // The ref is set by any selection, including the automatic one, and stays set while the panel
    // is mounted. A later null is therefore the user's wish for all sessions and isn't overridden.
    // With no sessions yet, nothing is marked and the choice waits for the first data.
    if (selectedSession !== null) hasChosen.current = true;
    else if (!hasChosen.current && fullest) onSelectSession(fullest);
  }, [selectedSession, fullest, onSelectSession]);

  // The first call of the session names its agent. With nothing selected no call matches, and the
  // project falls to the filter's agent, then to the fallback.
  const owner = recentCalls.find((call) => sessionIdOf(call) === selectedSession)?.agentId;
  const projectId = owner ?? filters.agentId ?? FALLBACK_PROJECT;
  useEffect(() => {
    // The promise is dropped on purpose, as the panel takes histories from the store and not from
    // this call.
    if (selectedSession !== null) void histories.read(selectedSession, projectId);
  }, [histories, selectedSession, projectId]);

  // Choosing the open session again goes back to all of them.
  const toggleSession = (sessionId: string) =>
    onSelectSession(sessionId === selectedSession ? null : sessionId);
  // The sections below pass tool names as the records have them; they are decoded here, in one
  // place, before they leave the panel.
  const selectTool = (toolName: string) => props.onSelectTool(decodeToolId(toolName));
  const selected = sessions.find(({ sessionId }) => sessionId === selectedSession);
  // An empty label is what `summariseSessions` gives the calls without a session, hence the second
  // fallback.
  const sessionLabel = selected ? selected.label || texts.unnamedSession : texts.global;
  // Without a selection the first trajectory stands in; a selected session that has none leaves
  // this undefined.
  const trajectory =
    selectedSession === null
      ? trajectories[0]
      : trajectories.find(({ sessionId }) => sessionId === selectedSession);

  return (
    <div data-testid="context-analytics-panel" className="flex flex-col gap-panel">
      <ContextHero view={view} selectedSession={selectedSession} onSelectSession={onSelectSession} />
      <ContextComposition view={view} byTool={byTool} isReading={isReading} />
      <CacheTrajectory trajectory={trajectory} sessionLabel={sessionLabel} />
      <CacheDiagnostics cards={cards} onSelectSession={toggleSession} onSelectTool={selectTool} />
      <ContextRankings
        view={view}
        byTool={byTool}
        selectedSession={selectedSession}
        onToggleSession={toggleSession}
        onSelectTool={selectTool}
      />
      <CacheCalls calls={calls} sessionLabel={sessionLabel} onToggleSession={toggleSession} />
      <CompactionSection
        stats={compactionStats}
        onToggleSession={toggleSession}
        onOpenSettings={() => {
          window.location.hash = COMPACTION_SETTINGS;
        }}
      />
      {memoryObservability && <MemorySection usage={memoryObservability} />}
    </div>
  );
}
