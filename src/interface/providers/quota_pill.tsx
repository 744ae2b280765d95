/*
 * Shows a quota as a one-line badge: formatQuotaLabel supplies the text, and needsAttention turns
 * the badge to a warning when the record's status calls for action.
 */
import type { ProviderQuota } from '../../shared/api/provider_records';
import { Badge } from '../design/badge';
import { formatQuotaLabel, needsAttention, type QuotaLabelOptions } from './quota_texts';

interface QuotaPillProps extends QuotaLabelOptions {
  quota: ProviderQuota | null | undefined;
  testid: string;
}

export function QuotaPill({ quota, testid, ...options }: QuotaPillProps) {
  return (
    <Badge variant={needsAttention(quota) ? 'warning' : 'secondary'} size="2xs" testid={testid}>
      {formatQuotaLabel(quota, options)}
    </Badge>
  );
}
