/*
 * Counts feedback items by status and draws the counts as a proportional bar with a legend. The
 * raw status of an item is mapped by feedbackStatusKey and compared with a fixed list of parts,
 * whose order is also that of the bar and the legend. Parts without items are dropped, and the
 * rest feed the bar, its spoken label and the legend. If none remain, a note takes their place.
 */
import { mergeClasses } from '../../design/merge_classes';
import { useFormats } from '../../texts/formats';
import { type FeedbackItem, feedbackStatusKey } from './feedback_items';
import { useFeedbackTexts } from './feedback_texts';

/**
 * There is no part for resolved, so the widths add up to 100% only if items holds open reports
 * alone.
 */
const parts = [
  { status: 'proposed', color: 'bg-warning' },
  { status: 'submitted', color: 'bg-info' },
  { status: 'failed', color: 'bg-destructive' },
  { status: 'other', color: 'bg-muted-foreground/half' },
] as const;

/** The open reports as one bar, parted by their status. */
export function StatusChart({ items }: { items: readonly FeedbackItem[] }) {
  const texts = useFeedbackTexts();
  const { formatCount } = useFormats();
  // With 6 proposed and 2 failed items the widths are 75% and 25%. An empty list leaves no parts,
  // so the division by items.length isn't reached.
  const shown = parts
    .map((part) => ({
      ...part,
      count: items.filter(({ status }) => feedbackStatusKey(status) === part.status).length,
    }))
    .filter(({ count }) => count > 0);
  // Serves both the bar's label and the legend; the legend is hidden from screen readers, which
  // would otherwise read the counts twice.
  const nameOf = ({ status, count }: (typeof shown)[number]) =>
    `${texts.statuses[status]} ${formatCount(count)}`;
  return (
    <figure data-testid="data-feedback-status-chart" className="flex flex-col gap-item-gap text-xs">
      <figcaption className="text-muted-foreground">{texts.composition}</figcaption>
      {shown.length === 0 && <p className="text-muted-foreground">{texts.noStatuses}</p>}
      {shown.length > 0 && (
        <>
          <div
            role="img"
            aria-label={shown.map(nameOf).join(texts.separator)}
            className="flex h-progress gap-micro overflow-hidden rounded-full"
          >
            {shown.map(({ status, count, color }) => (
              <div key={status} className={color} style={{ width: `${(count / items.length) * 100}%` }} />
            ))}
          </div>
          <ul aria-hidden className="flex flex-wrap gap-x-panel gap-y-stack tabular-nums">
            {shown.map((part) => (
              <li key={part.status} className="flex items-center gap-control-tight">
                <i className={mergeClasses('size-card-pad-sm rounded-xs', part.color)} />
                {nameOf(part)}
              </li>
            ))}
          </ul>
        </>
      )}
    </figure>
  );
}
