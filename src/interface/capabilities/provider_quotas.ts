import { map, readonlyType } from 'nanostores';
import type { ProviderQuota, ProviderQuotaInput, ProviderRecord } from '../../shared/api/provider_records';
import { getProviderQuota } from '../data/provider_operations';
import { formatErrorMessage } from '../design/notify';
import type { AccountQuota } from '../providers/account_quotas';
import { failedQuotaResult, providerQuotaApplies } from '../providers/quota_texts';

/** The quotas of the providers; an answer holds until the user asks anew, or leaves the page. */
export function createProviderQuotas(read: (input: ProviderQuotaInput) => Promise<ProviderQuota>) {
  const quotas = map<Record<string, AccountQuota | undefined>>({});

  async function refresh(provider: ProviderRecord): Promise<void> {
    const { name } = provider;
    if (!providerQuotaApplies(provider)) return;
    const waiting = { quota: quotas.get()[name]?.quota ?? null, isLoading: true };
    quotas.setKey(name, waiting);
    const quota = await read({ instanceName: name }).catch((error) =>
      failedQuotaResult(name, formatErrorMessage(error)),
    );
    // Some services never answer: whoever asks anew waits for that answer instead.
    if (quotas.get()[name] === waiting) quotas.setKey(name, { quota, isLoading: false });
  }

  return {
    quotas: readonlyType(quotas),
    refresh,
    forget: () => quotas.set({}),

    /** Reads what nobody has read yet. */
    readMissing(providers: readonly ProviderRecord[]): void {
      for (const provider of providers) {
        if (provider.enabled !== false && !quotas.get()[provider.name]) refresh(provider);
      }
    },
  };
}

export const providerQuotas = createProviderQuotas(getProviderQuota);
