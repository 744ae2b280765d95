import { map, readonlyType } from 'nanostores';
import type { ProviderQuota, ProviderQuotaInput, ProviderRecord } from '../../shared/api/provider_records';
import { getProviderQuota } from '../data/provider_operations';
import { formatErrorMessage } from '../design/notify';
import type { AccountQuota } from '../providers/account_quotas';
import { failedQuotaResult, providerQuotaApplies } from '../providers/quota_texts';

/** What is left to each provider; an answer holds until the user asks anew. */
function createProviderQuotas(read: (input: ProviderQuotaInput) => Promise<ProviderQuota>) {
  const quotas = map<Record<string, AccountQuota | undefined>>({});

  async function refresh(provider: ProviderRecord): Promise<void> {
    const { name } = provider;
    const known = quotas.get()[name];
    if (known?.isLoading || !providerQuotaApplies(provider)) return;
    quotas.setKey(name, { quota: known?.quota ?? null, isLoading: true });
    const quota = await read({ instanceName: name }).catch((error) =>
      failedQuotaResult(name, formatErrorMessage(error)),
    );
    quotas.setKey(name, { quota, isLoading: false });
  }

  return {
    quotas: readonlyType(quotas),
    refresh,

    /** Reads what nobody has read yet. */
    readMissing(providers: readonly ProviderRecord[]): void {
      for (const provider of providers) {
        if (provider.enabled !== false && !quotas.get()[provider.name]) refresh(provider);
      }
    },
  };
}

export const providerQuotas = createProviderQuotas(getProviderQuota);
