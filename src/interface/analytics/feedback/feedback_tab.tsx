/*
 * Shows the feedback reports as figures, a chart and a list that can be searched and filtered. Raw
 * reports are merged into items, split into open and resolved ones, joined again as the history
 * switch demands, sorted by time and then filtered into rows. The filters are local to the panel
 * and start afresh with each mount, while drafts and resolutions live in the one desk of this
 * module. After a resolution the desk hides the item at once, and `onResolved` lets the parent
 * fetch the reports anew.
 */
import { useStore } from '@nanostores/react';
import { useMemo, useState } from 'react';
import type { ToolFeedback } from '../../../shared/api/task_records';
import { writeClipboardText } from '../../data/clipboard_operations';
import { resolveFeedback } from '../../data/task_operations';
import { Checkbox } from '../../design/checkbox';
import { ChoiceButtons } from '../../design/choice_buttons';
import { Input } from '../../design/input';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../../design/select';
import { unsavedWork } from '../../design/unsaved_work';
import { useFormats } from '../../texts/formats';
import { FigureCard, FigureGrid } from '../parts/figure_card';
import { PanelSection } from '../parts/panel_section';
import { describeTool } from '../tools/tool_identity';
import { createFeedbackDesk, rowKeyOf } from './feedback_desk';
import {
  type FeedbackItem,
  type FeedbackStatus,
  feedbackStatusKey,
  filterFeedbackItems,
  isFeedbackResolved,
  mergeFeedbackItems,
} from './feedback_items';
import { FeedbackRow } from './feedback_row';
import { feedbackStatusLabel, getFeedbackTexts, useFeedbackTexts } from './feedback_texts';
import { StatusChart } from './status_chart';

/**
 * Stands for "no tool chosen" inside the select, which works with strings; outside it the same
 * choice is null, and both directions are converted at the select.
 */
const ALL_TOOLS = '__all__';
/**
 * Resolved and other items have no button of their own; they are listed under "all".
 */
const filteredStatuses = ['proposed', 'submitted', 'failed'] as const;
/**
 * One shared array keeps its identity between renders. A fresh `[]` as the default would make
 * `useMemo` merge again each time.
 */
const noFeedbacks: ToolFeedback[] = [];

const countOf = (items: readonly FeedbackItem[], status: FeedbackStatus): number =>
  items.filter((item) => feedbackStatusKey(item.status) === status).length;
/**
 * An empty name turns into an empty array, which `flatMap` drops: the names a, "", a give just a.
 */
const toolsOf = (items: readonly FeedbackItem[]): string[] => [
  ...new Set(items.flatMap(({ toolName }) => toolName || [])),
];

/**
 * Counts the open items before search and filters are applied, so the figures stay the same while
 * the user narrows the list.
 */
function FeedbackFigures({ open }: { open: readonly FeedbackItem[] }) {
  const texts = useFeedbackTexts();
  const { formatCount } = useFormats();
  const figures = [
    ['data-kpi-feedback-total', texts.open, open.length, texts.openHint],
    ['data-kpi-feedback-proposed', texts.proposed, countOf(open, 'proposed'), texts.proposedHint],
    ['data-kpi-feedback-status', texts.submitted, countOf(open, 'submitted'), texts.submittedHint],
    ['data-kpi-feedback-tools', texts.tools, toolsOf(open).length, texts.toolsHint],
  ] as const;
  return (
    <FigureGrid testid="data-feedback-kpi-grid">
      {figures.map(([testid, label, count, hint]) => (
        <FigureCard key={testid} testid={testid} label={label} value={formatCount(count)} hint={hint} />
      ))}
    </FigureGrid>
  );
}

/**
 * `feedbacks` may be undefined, which the panel treats like an empty list.
 */
interface FeedbackTabProps {
  feedbacks: readonly ToolFeedback[] | undefined;
  onInspectTool(toolName: string): void;
  onResolved(): void;
}

/** The desk lives as long as the window: who writes a resolution looks at the tool in between. */
const desk = createFeedbackDesk({ resolveFeedback, writeClipboardText });
// Registered once when the module loads, like the desk itself, so drafts are reported even while
// the panel is not mounted.
unsavedWork.report({
  area: 'window',
  // A function, so the name is looked up when it is asked for and not fixed while the module
  // loads.
  getName: () => getFeedbackTexts().resolutionLabel,
  // Looks at all drafts, not just that of the open form: opening a second form leaves the first
  // draft in place. Mere spaces do not count as work.
  hasChanges: () => Object.values(desk.state.get().drafts).some((text) => text.trim() !== ''),
});

/**
 * Keeps three stages apart: `items` are all merged reports, `list` is what the history switch
 * admits, and `rows` is what the filters leave. Counts and the text for an empty list depend on
 * using the right one.
 */
export function FeedbackPanel(props: FeedbackTabProps) {
  const { feedbacks = noFeedbacks, onInspectTool, onResolved } = props;
  const texts = useFeedbackTexts();
  const { formatCount, locale } = useFormats();
  const state = useStore(desk.state);
  const [search, setSearch] = useState('');
  const [status, setStatus] = useState<FeedbackStatus | 'all'>('all');
  const [toolName, setToolName] = useState<string | null>(null);
  const [showsHistory, setShowsHistory] = useState(false);

  // Merging depends on the reports alone, so typing in the search field or in a draft does not
  // repeat it.
  const items = useMemo(() => mergeFeedbackItems(feedbacks), [feedbacks]);
  // An item resolved here leaves the open ones before the reports are read again. Until they say
  // so themselves it is in neither group, because `resolved` goes by the item's own fields.
  const open = items.filter((item) => !isFeedbackResolved(item) && !state.resolvedIds.has(item.feedbackId));
  const resolved = items.filter(isFeedbackResolved);
  // Newest first; an item without a time counts as 0 and goes last, so 5, none, 9 becomes 9, 5,
  // none. Sorting in place is harmless to the memoised `items`, as the spread makes a new array.
  const list = [...open, ...(showsHistory ? resolved : [])].sort(
    (left, right) => (right.createdAtUnixMs ?? 0) - (left.createdAtUnixMs ?? 0),
  );
  // The search also covers the status label in the language on screen, which is why the label
  // function is passed in.
  const rows = filterFeedbackItems(list, { search, status, toolName }, (word) =>
    feedbackStatusLabel(texts, word),
  );
  // Used only when no row is left. Items in `list` mean that the filters hid them; with an empty
  // list and 3 resolved items the text names those 3, and otherwise there is nothing at all.
  const emptyText =
    list.length > 0
      ? texts.noMatch
      : resolved.length > 0
        ? texts.onlyHistory(formatCount(resolved.length))
        : texts.nothing;

  // The figures and the chart take the open items, whereas the status counts and the tool choices
  // take `list` and so grow when the history is shown. Neither depends on the chosen filters, so a
  // button shows how many items it would find before search and tool narrow them.
  return (
    <>
      <FeedbackFigures open={open} />
      <PanelSection
        title={texts.list}
        aside={
          <span data-testid="data-feedback-history-hint" className="text-muted-foreground text-xs">
            {texts.historyHint}
          </span>
        }
        isFlush
      >
        <div className="flex flex-col gap-panel px-panel pb-panel">
          <StatusChart items={open} />
          <div
            data-testid="data-feedback-toolbar"
            className="flex flex-wrap items-center gap-x-panel gap-y-item-gap"
          >
            <Input
              type="search"
              size="xs"
              value={search}
              onValueChange={setSearch}
              placeholder={texts.searchPlaceholder}
              aria-label={texts.search}
              className="w-sidebar"
            />
            <ChoiceButtons<FeedbackStatus | 'all'>
              label={texts.statusFilter}
              choices={[
                { key: 'all', text: texts.all },
                ...filteredStatuses.map((key) => ({
                  key,
                  text: `${texts.statuses[key]} ${formatCount(countOf(list, key))}`,
                })),
              ]}
              chosen={status}
              onChoose={setStatus}
            />
            <div className="flex items-center gap-control-tight text-muted-foreground text-xs">
              <span aria-hidden>{texts.tool}</span>
              <Select
                value={toolName ?? ALL_TOOLS}
                onValueChange={(value) => setToolName(value === ALL_TOOLS ? null : value)}
              >
                <SelectTrigger size="sm" className="max-w-60 text-xs" aria-label={texts.toolFilter} />
                <SelectContent>
                  <SelectItem value={ALL_TOOLS}>{texts.allTools}</SelectItem>
                  {toolsOf(list)
                    .sort((left, right) => left.localeCompare(right, locale))
                    .map((name) => (
                      <SelectItem key={name} value={name}>
                        {describeTool(name).shortName}
                      </SelectItem>
                    ))}
                </SelectContent>
              </Select>
            </div>
            {resolved.length > 0 && (
              <div
                data-testid="data-feedback-history-toggle"
                className="flex items-center gap-control-tight text-xs"
              >
                <Checkbox
                  checked={showsHistory}
                  onCheckedChange={setShowsHistory}
                  aria-label={texts.showHistory}
                />
                <span aria-hidden>{texts.history(formatCount(resolved.length))}</span>
              </div>
            )}
          </div>
        </div>
        <ul
          data-testid="data-feedback-list"
          className="divide-y divide-border-subtle border-border-subtle border-t"
        >
          {rows.map((item) => (
            <FeedbackRow
              key={rowKeyOf(item)}
              item={item}
              desk={desk}
              state={state}
              onInspectTool={onInspectTool}
              onResolved={onResolved}
            />
          ))}
          {rows.length === 0 && (
            <li className="px-panel py-section text-center text-muted-foreground text-xs">{emptyText}</li>
          )}
        </ul>
      </PanelSection>
    </>
  );
}
