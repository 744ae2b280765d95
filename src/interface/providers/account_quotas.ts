import { map, readonlyType } from 'nanostores';
import type { ProviderAccount, ProviderQuota, ProviderQuotaInput } from '../../shared/api/provider_records';
import { formatErrorMessage } from '../design/notify';
import { failedQuotaResult } from './quota_texts';

export interface AccountQuota {
  quota: ProviderQuota | null;
  isLoading: boolean;
}

/** The quota of each account of one provider: read once for each, and again for all when the user asks for it. */
export function createAccountQuotas(getProviderQuota: (input: ProviderQuotaInput) => Promise<ProviderQuota>) {
  const quotas = map<Record<string, AccountQuota>>({});
  const readEpochs = new Map<string, number>();

  async function read(instanceName: string, accountId: string): Promise<void> {
    const waiting = { quota: quotas.get()[accountId]?.quota ?? null, isLoading: true };
    quotas.setKey(accountId, waiting);
    let quota: ProviderQuota;
    try {
      const answer = await getProviderQuota({ instanceName, accountId });
      quota = answer.accountQuotas?.find((entry) => entry.accountId === accountId) ?? answer;
    } catch (failure) {
      quota = failedQuotaResult(instanceName, formatErrorMessage(failure), accountId);
    }
    // An answer that was given up, and comes after all, says less than the one that is awaited now.
    if (quotas.get()[accountId] === waiting) quotas.setKey(accountId, { quota, isLoading: false });
  }

  return {
    quotas: readonlyType(quotas),

    /** Reads the accounts that haven't been read in this epoch. */
    refresh(instanceName: string, accounts: readonly ProviderAccount[], epoch: number): void {
      for (const { accountId } of accounts) {
        if (readEpochs.get(accountId) === epoch) continue;
        readEpochs.set(accountId, epoch);
        read(instanceName, accountId);
      }
    },
  };
}
