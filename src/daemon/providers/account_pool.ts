import type { ProviderAccountInput } from '../../shared/api/provider_records';
import type { StoredProvider } from './provider_store';

/** The address, the key and the proxy with which a provider's service is asked. */
export interface ServiceAccount {
  accountId: string;
  /** As the user calls the account. */
  name: string;
  baseUrl: string;
  key: string | null;
  proxy: string | null;
}

interface Use {
  count: number;
  /** Its place in the order of all uses. */
  latest: number;
  /** Until when the service is expected to turn it down again. */
  restsUntil: number;
}

const REST_MS = 5 * 60_000;
const unused: Use = { count: 0, latest: 0, restsUntil: 0 };

const rankOfPreferred = ({ preferred, isDefault }: ProviderAccountInput): number =>
  preferred || isDefault ? 0 : 1;

/** The lowest rank is asked first; accounts of the same rank stay in the order of the list. */
const strategies: Readonly<Record<string, (account: ProviderAccountInput, use: Use) => number>> = {
  order: () => 0,
  preferred_first: rankOfPreferred,
  round_robin: (_account, use) => use.latest,
  least_used: (_account, use) => use.count,
  smart: (account, use) => use.count + rankOfPreferred(account),
};

/** Spreads the requests over the accounts of each provider as its routing strategy says. */
export class AccountPool {
  private readonly uses = new Map<string, Use>();
  private useCount = 0;

  /** The accounts in the order in which they are to be tried. */
  order(provider: StoredProvider, now = Date.now()): ServiceAccount[] {
    const { name, accounts = [], baseUrl = '', key = null, proxy } = provider;
    const enabled = accounts.filter((account) => account.enabled !== false && account.authType !== 'oauth');
    const describe = (account?: ProviderAccountInput): ServiceAccount => ({
      accountId: account?.accountId ?? '',
      name: account?.alias?.trim() || account?.accountId || '',
      baseUrl: account?.baseUrl?.trim() || baseUrl.trim(),
      key: account?.key || key || null,
      proxy: account?.proxy?.trim() || proxy?.trim() || null,
    });
    if (accounts.length === 0) return [describe()];
    const rank = strategies[provider.routingStrategy ?? ''] ?? rankOfPreferred;
    return enabled
      .map((account) => {
        const use = this.uses.get(`${name}/${account.accountId}`) ?? unused;
        return { account, isResting: use.restsUntil > now, rank: rank(account, use) };
      })
      .sort((left, right) => Number(left.isResting) - Number(right.isResting) || left.rank - right.rank)
      .map(({ account }) => describe(account));
  }

  /** Notes that an account was asked, and whether the service turned it down. */
  note(provider: StoredProvider, { accountId }: ServiceAccount, isTurnedDown: boolean): void {
    const id = `${provider.name}/${accountId}`;
    const { count } = this.uses.get(id) ?? unused;
    this.useCount += 1;
    const restsUntil = isTurnedDown ? Date.now() + REST_MS : 0;
    this.uses.set(id, { count: count + 1, latest: this.useCount, restsUntil });
  }
}
