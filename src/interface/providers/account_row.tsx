/*
 * Draws one account of a provider as a list item with its name, credential line, quota, switch and
 * remove button. The row keeps no state: what it shows comes from the props, and a click only
 * calls one of the three callbacks. A change is therefore seen once the parent passes a new
 * account or quota.
 */
import type { ProviderAccountInput } from '../../shared/api/provider_records';
import { Badge } from '../design/badge';
import { Button } from '../design/button';
import { Switch } from '../design/switch';
import type { AccountQuota } from './account_quotas';
import { describeAccountCredential, isPreferredAccount } from './provider_accounts';
import { useProvidersTexts } from './providers_texts';
import { QuotaPill } from './quota_pill';

interface AccountRowProps {
  account: ProviderAccountInput;
  /** None when the provider has no quota. */
  quota: AccountQuota | null;
  onPrefer: () => void;
  /**
   * Gets the wanted state, not the present one. The result is typed unknown so that an async
   * handler fits; the row doesn't wait for it.
   */
  onToggle: (enabled: boolean) => unknown;
  onRemove: () => void;
}

/**
 * A preferred account shows a badge in the place of the "prefer" button, so onPrefer can't be
 * called for it from here. A quota object whose inner quota is still null draws the pill all the
 * same, which lets it show the loading state.
 */
export function AccountRow({ account, quota, onPrefer, onToggle, onRemove }: AccountRowProps) {
  const texts = useProvidersTexts();
  const { accountId, alias } = account;
  // An empty alias counts as none. The name also goes into the labels of the buttons, which tells
  // equal buttons of several rows apart; the testids use the id, which a new alias doesn't change.
  const name = alias || accountId;
  // Only an explicit false switches an account off; one without the member counts as enabled.
  const isEnabled = account.enabled !== false;
  return (
    <li
      data-testid={`provider-account-${accountId}`}
      className="flex flex-wrap items-center gap-item-gap rounded-lg border border-border-subtle bg-card px-card-compact py-card-pad-sm"
    >
      <div className="flex min-w-preset flex-1 flex-col gap-micro">
        <span className="flex items-center gap-item-gap">
          <span className="truncate font-medium text-sm">{name}</span>
          {isPreferredAccount(account) ? (
            <Badge variant="info" size="2xs">
              {texts.preferred}
            </Badge>
          ) : (
            <Button
              variant="outline"
              size="2xs"
              testid={`btn-prefer-account-${accountId}`}
              aria-label={`${texts.prefer}: ${name}`}
              onClick={onPrefer}
            >
              {texts.prefer}
            </Button>
          )}
        </span>
        <span className="truncate font-mono text-muted-foreground text-xs">
          {describeAccountCredential(account)}
        </span>
      </div>
      {quota && (
        <QuotaPill
          testid={`provider-account-quota-${accountId}`}
          quota={quota.quota}
          loading={quota.isLoading}
          supportsQuota
        />
      )}
      <Switch
        size="sm"
        testid={`provider-account-enabled-${accountId}`}
        aria-label={name}
        checked={isEnabled}
        onCheckedChange={onToggle}
      />
      <Button
        variant="ghost"
        size="xs"
        testid={`btn-remove-account-${accountId}`}
        aria-label={`${texts.remove}: ${name}`}
        onClick={onRemove}
      >
        {texts.remove}
      </Button>
    </li>
  );
}
