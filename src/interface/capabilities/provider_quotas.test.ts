/*
 * Checks the order of overlapping quota reads and how long a failure is kept.
 */
import { expect, it, vi } from 'vitest';
import type { ProviderQuota, ProviderRecord } from '../../shared/api/provider_records';
import { createProviderQuotas } from './provider_quotas';

const provider = { name: 'a', supportsQuota: true, credentialStatus: 'configured' } as ProviderRecord;

it('reads a quota again that was never answered, and then goes by that answer', async () => {
  // Collects the resolvers, so that the test decides which read is answered first.
  const answers: ((quota: ProviderQuota) => void)[] = [];
  const { quotas, refresh } = createProviderQuotas(() => new Promise((resolve) => answers.push(resolve)));
  const [first, second] = [refresh(provider), refresh(provider)];
  answers[1]?.({ balance: { credits: 2 } });
  await second;
  // The late answer belongs to a replaced read and must not overwrite the 2 credits with 1.
  answers[0]?.({ balance: { credits: 1 } });
  await first;
  expect(quotas.get().a).toEqual({ quota: { balance: { credits: 2 } }, isLoading: false });
});

it('keeps a failure only until the page is left', async () => {
  const read = vi.fn(async (): Promise<ProviderQuota> => {
    throw new Error('down');
  });
  const { quotas, readMissing, forget } = createProviderQuotas(read);
  readMissing([provider]);
  await vi.waitFor(() => expect(quotas.get().a?.quota?.supportStatus).toBe('error'));
  // The stored failure counts as an answer, so there is no second read until forget clears it.
  readMissing([provider]);
  expect(read).toHaveBeenCalledTimes(1);
  forget();
  readMissing([provider]);
  expect(read).toHaveBeenCalledTimes(2);
});
