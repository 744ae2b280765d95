import { appLocale } from '../../texts/active_locale';

/** A count of tokens as the user's language writes it. */
export function formatTokens(count: number | null | undefined): string {
  return Number.isFinite(count) ? Number(count).toLocaleString(appLocale.get()) : '—';
}
