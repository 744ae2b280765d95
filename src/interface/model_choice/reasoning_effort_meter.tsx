/*
 * Draws four bars of rising height and lights as many, from the shortest up, as countEffortBars
 * returns for the effort and its levels.
 */
import { mergeClasses } from '../design/merge_classes';
import { countEffortBars, DEFAULT_REASONING_EFFORT } from './model_options';

/**
 * The heights also serve as React keys, so they must differ. With two bars lit, 3 and 5 are opaque
 * while 8 and 11 fade.
 */
const BAR_HEIGHTS = [3, 5, 8, 11];

interface ReasoningEffortMeterProps {
  effort?: string;
  levels?: readonly string[];
  className?: string;
}

/** How much a model thinks, as four bars. */
export function ReasoningEffortMeter({
  effort = DEFAULT_REASONING_EFFORT,
  levels,
  className,
}: ReasoningEffortMeterProps) {
  const lit = countEffortBars(effort, levels);
  return (
    <span aria-hidden className={mergeClasses('inline-flex shrink-0 items-end gap-micro', className)}>
      {BAR_HEIGHTS.map((height, index) => (
        <span
          key={height}
          style={{ height, width: 3, opacity: index < lit ? 1 : 0.25 }}
          className="rounded-full bg-current"
        />
      ))}
    </span>
  );
}
