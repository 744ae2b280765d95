/*
 * Uses three of the accounts once, the last of them with a refusal, and checks the order in which
 * each strategy would try them next.
 */
import { expect, test } from 'vitest';
import { AccountPool } from './account_pool';

const accounts = [
  { accountId: 'first', key: '1' },
  { accountId: 'preferred', key: '2', preferred: true },
  { accountId: 'fresh', key: '3' },
  { accountId: 'refused', key: '4' },
  { accountId: 'disabled', key: '5', enabled: false },
];

test.each([
  ['order', ['first', 'preferred', 'fresh', 'refused']],
  ['preferred_first', ['preferred', 'first', 'fresh', 'refused']],
  ['round_robin', ['fresh', 'preferred', 'first', 'refused']],
  ['least_used', ['fresh', 'first', 'preferred', 'refused']],
  ['smart', ['preferred', 'fresh', 'first', 'refused']],
])('spreads the requests by the strategy %s', (routingStrategy, expected) => {
  const pool = new AccountPool();
  const provider = { name: 'Pool', baseUrl: 'http://localhost', accounts, routingStrategy };
  const byId = new Map(pool.order(provider).map((account) => [account.accountId, account]));
  for (const id of ['preferred', 'first', 'refused']) {
    const account = byId.get(id);
    if (account) pool.note(provider, account, id === 'refused');
  }
  // With `smart`, `preferred` has 1 use + 0 and `fresh` 0 + 1, so they tie at 1 and keep the order
  // of the list; `first` has 2. `refused` is resting and comes last whatever its rank.
  expect(pool.order(provider).map(({ accountId }) => accountId)).toEqual(expected);
});
