/*
 * Turns quota and provider records into short texts and yes-or-no answers. For quotas,
 * formatQuotaLabel settles loading and missing records first, then the support status, then the
 * balance, then a time window's percentage, and falls back on quotaErrorLabel. The account
 * functions rest on countProviderAccounts, so a change in how accounts are counted moves
 * lacksCredential, describeAccountCount and providerQuotaApplies together.
 */
import type { ProviderQuota, ProviderRecord } from '../../shared/api/provider_records';
import { appLocale } from '../texts/active_locale';
import { formatsOf } from '../texts/formats';
import { getProvidersTexts } from './providers_texts';

type ErrorText = 'missingKey' | 'unknownProvider' | 'quotaUnsupported' | 'loginExpired' | 'notLoggedIn';

/** The errors by signs in the daemon's messages, in the order in which they are looked for. */
const ERROR_SIGNS: readonly (readonly [ErrorText, RegExp])[] = [
  ['missingKey', /no enabled account|not configured|missing account/i],
  ['unknownProvider', /not found/i],
  ['quotaUnsupported', /unsupported|not support/i],
  ['loginExpired', /expired/i],
  ['notLoggedIn', /login/i],
];

/** Why a quota couldn't be read, in few words. */
function quotaErrorLabel(message = ''): string {
  const texts = getProvidersTexts();
  // The first match wins, so the order decides when a message bears several signs: “login expired”
  // fits both /expired/ and /login/ and becomes loginExpired.
  const sign = ERROR_SIGNS.find(([, pattern]) => pattern.test(message));
  if (sign) return texts[sign[0]];
  // A message in the user's own writing is understood, any other is not.
  return message.trim() === '' || /[a-z]/i.test(message) ? texts.quotaFailed : message.trim();
}

const formatQuotaAmount = (amount: number): string =>
  amount.toLocaleString('en-US', { minimumFractionDigits: 1, maximumFractionDigits: 1 });

/**
 * Tries credits, then points, then a total. Null means that none was usable and sends
 * formatQuotaLabel on to the windows.
 */
function describeBalance({ balance }: ProviderQuota): string | null {
  if (!balance) return null;
  const { credits, unit, remainPoint, cashBalance, totalBalance, currency = '' } = balance;
  // Number.isFinite refuses strings, null and undefined without converting them. Zero passes, so 0
  // with a blank unit reads “0.0 credits”.
  if (Number.isFinite(credits)) return `${formatQuotaAmount(Number(credits))} ${unit?.trim() || 'credits'}`;
  const money = cashBalance || totalBalance;
  if (Number.isFinite(remainPoint)) {
    const points = `${Number(remainPoint).toLocaleString('en-US')} ${getProvidersTexts().points}`;
    return money ? `${points} (¥${money})` : points;
  }
  if (totalBalance === undefined || totalBalance === '') return null;
  // With a total of 12, “usd” gives “$12 USD” and “EUR” gives “12 EUR”. Without a currency the
  // outer trim removes the space left at the end.
  return currency.trim().toUpperCase() === 'USD'
    ? `$${totalBalance} USD`
    : `${totalBalance} ${currency}`.trim();
}

export interface QuotaLabelOptions {
  loading: boolean;
  supportsQuota: boolean;
}

/** The quota that is left to a provider or an account, in one line. */
export function formatQuotaLabel(
  quota: ProviderQuota | null | undefined,
  { loading, supportsQuota }: QuotaLabelOptions,
): string {
  const texts = getProvidersTexts();
  if (loading) return texts.quotaLoading;
  if (!quota) return supportsQuota ? texts.quotaUnread : '';
  const { supportStatus, statusMessage, shortTermWindow, weeklyWindow, monthlyWindow } = quota;
  // These statuses are answered before the balance is looked at, so figures that such a record
  // still carries aren't shown.
  if (supportStatus === 'unsupported') return texts.balanceUnsupported;
  if (supportStatus === 'not_logged_in') return texts.notLoggedIn;
  if (supportStatus === 'login_expired') return texts.loginExpired;
  if (supportStatus === 'error') return quotaErrorLabel(statusMessage);
  const balance = describeBalance(quota);
  if (balance) return balance;
  // The first window that is present is taken, even when it has no percentage; the later ones
  // aren't tried then, and the label comes from statusMessage.
  const percent = (shortTermWindow ?? weeklyWindow ?? monthlyWindow)?.remainingPercent;
  return Number.isFinite(percent)
    ? texts.remaining(formatsOf(appLocale.get()).formatDecimal(percent))
    : quotaErrorLabel(statusMessage);
}

/** The user has to do something before the quota can be read. */
export const needsAttention = (quota: ProviderQuota | null | undefined): boolean =>
  ['not_logged_in', 'login_expired', 'error'].includes(quota?.supportStatus ?? '');

/** A failed read leaves a record too, so that nobody waits for it. */
export const failedQuotaResult = (
  providerName: string,
  statusMessage: string,
  accountId = '',
): ProviderQuota => ({
  providerName,
  accountId,
  supportStatus: 'error',
  statusMessage,
  observedAtUnixMs: Date.now(),
  allowed: false,
  limitReached: false,
});

/**
 * Listed accounts are counted as they are; without any, a credential on the provider itself stands
 * for one account.
 */
function countProviderAccounts(provider: ProviderRecord): number {
  if (provider.accounts?.length) return provider.accounts.length;
  return hasCredential(provider) ? 1 : 0;
}

export const hasCredential = ({ credentialStatus, authType, loginStatus }: ProviderRecord): boolean =>
  credentialStatus === 'configured' ||
  authType === 'api_key' ||
  authType === 'oauth' ||
  loginStatus === 'logged_in';

/** Whether a provider waits for its first key. */
export const lacksCredential = (provider: ProviderRecord): boolean => {
  const count = countProviderAccounts(provider);
  // A local provider may do without an account. A counted one isn't enough either: authType
  // “api_key” alone counts as 1, yet the answer is true while credentialStatus is
  // “not_configured”.
  return (count === 0 && !provider.isLocal) || (count > 0 && provider.credentialStatus === 'not_configured');
};

export function describeAccountCount(provider: ProviderRecord): string {
  const texts = getProvidersTexts();
  if (lacksCredential(provider)) return texts.missingKey;
  const count = countProviderAccounts(provider);
  // Zero can only mean a local provider here, since lacksCredential has already caught the others.
  return count === 0 ? texts.localWithoutKey : texts.accountCount(count);
}

export const providerQuotaApplies = (provider: ProviderRecord): boolean =>
  provider.supportsQuota === true && countProviderAccounts(provider) > 0;
