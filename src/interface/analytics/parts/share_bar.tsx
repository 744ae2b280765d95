import { mergeClasses } from '../../design/merge_classes';

interface ShareBarProps {
  label: string;
  /** A fraction of 1. */
  share: number;
  title?: string;
  /** The filled part's colour. */
  tone?: string;
  className?: string;
}

/** How much of a whole something takes; even the smallest part stays visible. */
export function ShareBar({ label, share, title, tone = 'bg-c1', className }: ShareBarProps) {
  const percent = Math.min(100, Math.max(0, share * 100));
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(percent * 10) / 10}
      title={title}
      className={mergeClasses('h-1 w-full overflow-hidden rounded-full bg-muted', className)}
    >
      {percent > 0 && (
        <div
          className={mergeClasses('h-full min-w-caret rounded-full', tone)}
          style={{ width: `${percent}%` }}
        />
      )}
    </div>
  );
}
