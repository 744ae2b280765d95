/*
 * Shows degradation records as cards and as a table, for both scopes of the panel. Callers choose
 * the records and their order; nothing here filters or sorts. Cards and table word a value through
 * the same function, so a record reads alike in both.
 */
import { Clock, Timer, TriangleAlert } from 'lucide-react';
import { Badge, type BadgeProps } from '../../../design/badge';
import { useFormats } from '../../../texts/formats';
import { DataTable, type TableColumn } from '../../parts/data_table';
import { FigureCard } from '../../parts/figure_card';
import { EmptyNote, PanelSection } from '../../parts/panel_section';
import type { DegradeCategory } from '../monitor/degradations';
import type { PerfDegradeRecord } from '../monitor/perf_monitor';
import { formatDegradeValue, type selectRecords } from './perf_records';
import { usePerformanceTexts } from './performance_texts';

/**
 * The type asks for every category, so a new one does not compile until it has a badge variant
 * here.
 */
const categoryVariants: Readonly<Record<DegradeCategory, BadgeProps['variant']>> = {
  renderer: 'default',
  daemon: 'info',
  bridge: 'warning',
  process: 'warning',
};

function PerfRecordCard({
  testid,
  label,
  record,
  icon,
}: {
  testid: string;
  label: string;
  /**
   * Undefined when the period has no matching record; the card then shows a dash and says so in
   * its hint.
   */
  record: PerfDegradeRecord | undefined;
  /**
   * The lucide icons share one component type, so the type of this one admits the others.
   */
  icon: typeof Clock;
}) {
  const texts = usePerformanceTexts();
  const { formatCallTime } = useFormats();
  return (
    <FigureCard
      testid={testid}
      label={label}
      icon={icon}
      value={
        record ? (
          <span className="text-warning-foreground-aa">
            {texts.categories[record.category]} · {formatDegradeValue(record, texts)}
          </span>
        ) : (
          '—'
        )
      }
      hint={record ? `${formatCallTime(record.atUnixMs)} ${record.reason}` : texts.noRecord}
    />
  );
}

interface RecordCardsProps {
  /**
   * Taken from the function's own result, so a change there shows up here at compile time.
   */
  records: ReturnType<typeof selectRecords>;
  label: string;
  hint: string;
  /**
   * Passed in because the two views use different ids for the same three cards.
   */
  testids: { count: string; latest: string; slowest: string };
}

/** How often something was slow, when last, and how slow at worst. */
export function RecordCards({ records, label, hint, testids }: RecordCardsProps) {
  const texts = usePerformanceTexts();
  const { formatCount } = useFormats();
  // A fragment keeps the cards direct children of the caller's grid. With a single record in the
  // period, the latest and the slowest card both show that record.
  return (
    <>
      <FigureCard
        testid={testids.count}
        label={label}
        value={formatCount(records.all.length)}
        hint={hint}
        icon={Timer}
      />
      <PerfRecordCard testid={testids.latest} label={texts.latest} record={records.latest} icon={Clock} />
      <PerfRecordCard
        testid={testids.slowest}
        label={texts.slowest}
        record={records.slowest}
        icon={TriangleAlert}
      />
    </>
  );
}

interface DegradeRecordTableProps {
  /**
   * Drawn in the order given, which puts the newest first when the list comes from selectRecords.
   */
  records: readonly PerfDegradeRecord[];
  title: string;
  emptyText: string;
  testid: string;
}

export function DegradeRecordTable({ records, title, emptyText, testid }: DegradeRecordTableProps) {
  const texts = usePerformanceTexts();
  const { formatCount, formatCallTime } = useFormats();
  // Built while rendering, because titles and formats come from hooks. The value column needs the
  // whole record, since the unit decides how the number is written. An empty detail becomes a dash
  // just like a missing one.
  const columns: TableColumn<PerfDegradeRecord>[] = [
    {
      title: texts.time,
      className: 'whitespace-nowrap tabular-nums text-muted-foreground',
      cell: ({ atUnixMs }) => formatCallTime(atUnixMs),
    },
    {
      title: texts.category,
      cell: ({ category }) => (
        <Badge size="2xs" variant={categoryVariants[category]}>
          {texts.categories[category]}
        </Badge>
      ),
    },
    { title: texts.reason, cell: ({ reason }) => reason },
    { title: texts.value, isFigure: true, cell: (record) => formatDegradeValue(record, texts) },
    { title: texts.count, isFigure: true, cell: ({ count }) => formatCount(count) },
    { title: texts.detail, className: 'text-muted-foreground', cell: ({ detail }) => detail || '—' },
  ];
  // The note replaces the table when there are no records. Rows are keyed by the record's id and
  // not by position, so they keep their identity when a newer record is put in front.
  return (
    <PanelSection title={title} note={texts.recordsNote} testid={testid} isFlush={records.length > 0}>
      {records.length === 0 ? (
        <EmptyNote testid="data-performance-empty">{emptyText}</EmptyNote>
      ) : (
        <DataTable
          label={title}
          columns={columns}
          rows={records}
          rowKey={({ id }) => String(id)}
          rowProps={() => ({ 'data-testid': 'data-performance-row' })}
          emptyText={emptyText}
        />
      )}
    </PanelSection>
  );
}
