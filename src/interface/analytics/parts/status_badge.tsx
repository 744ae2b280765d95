import { Badge, type BadgeProps } from '../../design/badge';
import { nameOf, useAnalyticsTexts } from '../analytics_texts';

const variants: ReadonlyMap<string, BadgeProps['variant']> = new Map([
  ['success', 'success'],
  ['ok', 'success'],
  ['error', 'destructive'],
  ['failed', 'destructive'],
  ['failure', 'destructive'],
  ['fallback_error', 'destructive'],
  ['cancelled', 'warning'],
]);

/** How a call ended; a word that only the daemon knows is shown as it is. */
export function StatusBadge({ status }: { status: string | undefined }) {
  const { outcomes } = useAnalyticsTexts();
  const variant = variants.get(status ?? '') ?? 'secondary';
  const names = { success: outcomes.success, destructive: outcomes.error, warning: outcomes.cancelled };
  return (
    <Badge size="2xs" variant={variant}>
      {variant === 'secondary' ? nameOf({}, status) : nameOf(names, variant)}
    </Badge>
  );
}

/** The colour for a share of failures. */
export function errorRateVariant(rate: number | null): BadgeProps['variant'] {
  if (rate === null) return 'secondary';
  if (rate >= 0.1) return 'destructive';
  return rate > 0 ? 'warning' : 'success';
}
