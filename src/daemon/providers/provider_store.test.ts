import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { ProviderSaveInput } from '../../shared/api/provider_records';
import { anyKeyOf, ProviderStore } from './provider_store';

const old = { accountId: 'old', key: 'sk-old' };
const fresh = { accountId: 'fresh', key: 'sk-fresh' };
const both = { key: old.key, accounts: [old, fresh] };

test.each<[string, object, Partial<ProviderSaveInput>, string | undefined, string[]]>([
  ['goes with its account', both, { accounts: [{ accountId: 'fresh' }] }, 'sk-fresh', ['sk-fresh']],
  ['goes with the last account', { key: old.key, accounts: [old] }, { accounts: [] }, undefined, []],
  ['that was left behind goes', { ...both, accounts: [fresh] }, {}, 'sk-fresh', ['sk-fresh']],
  [
    'of an account that is off stays unused',
    both,
    { accounts: [{ accountId: 'old', enabled: false }, { accountId: 'fresh' }] },
    'sk-fresh',
    ['sk-old', 'sk-fresh'],
  ],
  [
    'that an account without its own goes by stays',
    { key: old.key, accounts: [{ accountId: 'old' }, fresh] },
    { accounts: [{ accountId: 'old' }] },
    'sk-old',
    ['sk-old'],
  ],
  ['without any account stays', { key: old.key }, { enabled: true }, 'sk-old', ['sk-old']],
  [
    'that is new goes to the account that is left',
    both,
    { accounts: [{ accountId: 'fresh' }], key: 'sk-new' },
    'sk-new',
    ['sk-new'],
  ],
])('a key %s', (_what, stored, change, used, kept) => {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-providers-'));
  const path = join(folder, 'plugin/datas/@tessarin.core/config.json');
  mkdirSync(join(path, '..'), { recursive: true });
  writeFileSync(path, JSON.stringify({ providers: [{ name: 'Local', ...stored }] }));
  const providers = new ProviderStore(
    folder,
    () => {},
    () => {},
  );
  providers.dropForsakenKeys();
  if (Object.keys(change).length > 0) providers.save({ ...change, name: 'Local' });
  const provider = providers.find('Local');
  const keysInFile = new Set(readFileSync(path, 'utf8').match(/sk-\w+/g));
  expect([provider && anyKeyOf(provider), [...keysInFile].sort()]).toEqual([used, kept.sort()]);
  rmSync(folder, { recursive: true });
});
