import { useStore } from '@nanostores/react';
import { RefreshCw } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { ProviderAccountInput, ProviderQuota } from '../../shared/api/provider_records';
import { getProviderQuota } from '../data/provider_operations';
import { IconButton } from '../design/icon_button';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../design/select';
import { createAccountQuotas } from './account_quotas';
import { AccountRow } from './account_row';
import { FixedEndpoint } from './fixed_endpoint';
import { KeyField } from './key_field';
import { NewAccountForm } from './new_account_form';
import type { PingState } from './ping_result';
import {
  ACCOUNT_ROUTING_STRATEGIES,
  describeAccountCredential,
  preferAccount,
  removeAccount,
} from './provider_accounts';
import { useProvidersTexts } from './providers_texts';
import { QuotaPill } from './quota_pill';

interface ProviderAccountsPanelProps extends PingState {
  providerName: string;
  driverKey?: string;
  supportsQuota: boolean;
  /** As edited; the page saves them. */
  accounts: readonly ProviderAccountInput[];
  routingStrategy: string;
  groupQuota?: ProviderQuota | null;
  groupQuotaLoading?: boolean;
  /** Grows each time that the user refreshes all quotas. */
  refreshEpoch?: number;
  mode?: 'api_key' | 'oauth';
  apiKey?: string;
  onApiKeyChange: (key: string) => void;
  hasExistingCredential?: boolean;
  /** The address that the driver doesn't let anyone change. */
  fixedEndpoint?: string;
  onAccountsChange: (accounts: ProviderAccountInput[]) => void;
  onRoutingChange: (strategy: string) => void;
  onRefreshAll?: () => void;
  /** The daemon has stored an imported sign-in itself. */
  onImported?: () => Promise<void> | void;
  onTestPing?: () => void;
}

function RoutingSelect({ value, onChange }: { value: string; onChange: (strategy: string) => void }) {
  const texts = useProvidersTexts();
  const known: readonly string[] = ACCOUNT_ROUTING_STRATEGIES;
  const strategies = value === '' || known.includes(value) ? known : [...known, value];
  return (
    <div className="flex items-center justify-between gap-item-gap text-sm">
      {texts.routing}
      <Select value={value} onValueChange={onChange}>
        <SelectTrigger size="sm" testid="provider-routing-strategy" aria-label={texts.routing} />
        <SelectContent>
          {strategies.map((strategy) => (
            <SelectItem key={strategy} value={strategy}>
              {texts.routingNames[strategy] ?? strategy}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </div>
  );
}

/** Who a provider signs in as: one key, or a pool of accounts among which the daemon routes. */
export function ProviderAccountsPanel({
  providerName,
  driverKey = '',
  supportsQuota,
  accounts,
  routingStrategy,
  groupQuota = null,
  groupQuotaLoading = false,
  refreshEpoch = 0,
  mode = 'api_key',
  apiKey = '',
  onApiKeyChange,
  hasExistingCredential = false,
  fixedEndpoint = '',
  onAccountsChange,
  onRoutingChange,
  onRefreshAll,
  onImported,
  onTestPing,
  ...ping
}: ProviderAccountsPanelProps) {
  const texts = useProvidersTexts();
  const [accountQuotas] = useState(() => createAccountQuotas(getProviderQuota));
  const quotas = useStore(accountQuotas.quotas);
  useEffect(() => {
    if (supportsQuota && providerName !== '') accountQuotas.refresh(providerName, accounts, refreshEpoch);
  }, [accountQuotas, supportsQuota, providerName, accounts, refreshEpoch]);

  const [first] = accounts;
  // A single account needs no switch, unless it is off.
  const isPool = accounts.length > 1 || mode === 'oauth' || first?.enabled === false;
  const quotaOf = (accountId: string) =>
    supportsQuota ? (quotas[accountId] ?? { quota: null, isLoading: false }) : null;
  const firstQuota = first && quotaOf(first.accountId);

  return (
    <section data-testid="detail-section-accounts" className="flex flex-col gap-card-gap">
      <header className="flex min-h-icon-lg flex-wrap items-center gap-item-gap text-muted-foreground text-xs">
        <h3 className="mr-auto font-semibold text-foreground text-sm">
          {isPool ? texts.accountPool : texts.credentials}
        </h3>
        {supportsQuota ? (
          <QuotaPill
            testid="provider-group-quota"
            quota={groupQuota}
            loading={groupQuotaLoading}
            supportsQuota
          />
        ) : (
          texts.noQuota
        )}
        {accounts.length > 1 && <span>{texts.accountCount(accounts.length)}</span>}
        {supportsQuota && onRefreshAll && (
          <IconButton
            variant="ghost"
            size="icon-xs"
            testid="btn-refresh-all-quotas"
            tip={texts.refreshAllQuotas}
            className="min-h-none min-w-none"
            onClick={onRefreshAll}
          >
            <RefreshCw aria-hidden className={groupQuotaLoading ? 'animate-spin' : undefined} />
          </IconButton>
        )}
      </header>

      {mode === 'api_key' && fixedEndpoint && (
        <FixedEndpoint {...ping} address={fixedEndpoint} onTestPing={onTestPing} />
      )}

      {isPool && accounts.length > 0 && (
        <ul className="flex flex-col gap-item-gap">
          {accounts.map((account) => {
            const { accountId } = account;
            return (
              <AccountRow
                key={accountId}
                account={account}
                quota={quotaOf(accountId)}
                onPrefer={() => onAccountsChange(preferAccount(accounts, accountId))}
                onToggle={(enabled) =>
                  onAccountsChange(
                    accounts.map((other) => (other.accountId === accountId ? { ...other, enabled } : other)),
                  )
                }
                onRemove={() => onAccountsChange(removeAccount(accounts, accountId))}
              />
            );
          })}
        </ul>
      )}
      {isPool && accounts.length === 0 && (
        <p className="rounded-lg bg-muted/subtle p-card-compact text-muted-foreground text-xs">
          {texts.noAccounts}
        </p>
      )}
      {!isPool && (
        <div className="flex flex-col gap-item-gap">
          {first && (
            <div
              data-testid={`provider-account-${first.accountId}`}
              className="flex items-center gap-item-gap text-muted-foreground text-xs"
            >
              <span className="truncate text-foreground">{first.alias || first.accountId}</span>
              {hasExistingCredential && <span className="font-mono">{describeAccountCredential(first)}</span>}
              {firstQuota && (
                <QuotaPill
                  testid={`provider-account-quota-${first.accountId}`}
                  quota={firstQuota.quota}
                  loading={firstQuota.isLoading}
                  supportsQuota
                />
              )}
            </div>
          )}
          <KeyField value={apiKey} onChange={onApiKeyChange} hasExistingCredential={hasExistingCredential} />
        </div>
      )}

      <NewAccountForm
        accounts={accounts}
        isCodex={driverKey === 'codex' || providerName.toLowerCase().includes('codex')}
        onAccountsChange={onAccountsChange}
        onImported={onImported}
      />
      {accounts.length > 1 && <RoutingSelect value={routingStrategy} onChange={onRoutingChange} />}
    </section>
  );
}
