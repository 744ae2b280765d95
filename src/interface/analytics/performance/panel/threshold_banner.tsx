import { usePerformanceTexts } from './performance_texts';

interface ThresholdBannerProps {
  /** In lines; the first one begins with the title. */
  lines: readonly (readonly string[])[];
  caption: string;
}

/** From where on something counts as slow, and that the monitor runs. */
export function ThresholdBanner({ lines, caption }: ThresholdBannerProps) {
  const texts = usePerformanceTexts();
  return (
    <aside
      data-testid="data-perf-threshold-banner"
      className="flex flex-col gap-stack rounded-lg border border-border-subtle bg-muted/subtle px-card-compact py-card-pad-sm text-muted-foreground text-xs"
    >
      {lines.map((parts, index) => (
        <p key={parts[0]}>
          {index === 0 && (
            <strong className="mr-item-gap font-medium text-foreground">{texts.thresholds}</strong>
          )}
          {parts.join(' · ')}
        </p>
      ))}
      {/* On a line of its own: it changes, and must not push the limits about. */}
      <p data-testid="data-performance-range-caption" className="flex items-center gap-control-tight">
        <i aria-hidden className="size-control-tight shrink-0 rounded-full bg-success" />
        {caption}
      </p>
    </aside>
  );
}
