/*
 * Draws the sign-in for a provider that is used through a subscription, from the start button to
 * the code and address that the user needs. Two sources feed it: the login's store tells whether a
 * sign-in is starting, waiting or has failed, and the provider record tells whether someone is
 * signed in. The card keeps no state of its own, so it shows success only once a new provider
 * record arrives.
 */
import { useStore } from '@nanostores/react';
import { LoaderCircle } from 'lucide-react';
import type { ProviderRecord } from '../../../shared/api/provider_records';
import { openExternal } from '../../data/clipboard_operations';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { toastError } from '../../design/notify';
import { useCapabilityTexts } from '../capability_texts';
import { isGoogleLogin, officialLoginOf } from '../provider_detail/official_logins';

/** For providers that are used through a subscription: the sign-in takes the place of a key. */
export function OfficialLoginCard({ provider }: { provider: ProviderRecord }) {
  const texts = useCapabilityTexts();
  const login = officialLoginOf(provider);
  // While isStarting is set the button is disabled, whereas isWaiting only changes the badge, so a
  // sign-in can be started again while one waits.
  const { isStarting, isWaiting, userCode, address, error } = useStore(login.state);
  const isReady = provider.loginStatus === 'logged_in';
  // Just the first account is named; a missing or empty list leaves this undefined.
  const [account] = provider.accounts ?? [];

  function describe() {
    // An open sign-in comes before the banner, so someone who is signed in and starts again sees
    // the address. A code without an address isn't shown.
    if (address) {
      return (
        <>
          {userCode && (
            <p data-testid="detail-oauth-user-code" className="text-sm">
              {texts.userCode}{' '}
              <strong data-testid="detail-oauth-code" className="select-all font-mono text-base">
                {userCode}
              </strong>
            </p>
          )}
          <p className="text-muted-foreground text-xs">
            {texts.verifyAt}{' '}
            <button
              type="button"
              data-testid="detail-oauth-auth-url"
              onClick={() => openExternal(address).catch(toastError)}
              className="break-all text-foreground underline underline-offset-4"
            >
              {address}
            </button>
          </p>
        </>
      );
    }
    // Both are needed, as the banner names the account: a provider that is logged in but lists no
    // account still shows the guide.
    const isSignedIn = isReady && account;
    return (
      <p
        data-testid={isSignedIn ? 'detail-oauth-authorized-banner' : 'detail-oauth-guide'}
        className="text-muted-foreground text-xs"
      >
        {isSignedIn ? texts.authorized(account.accountId) : texts.loginGuide}
      </p>
    );
  }
  return (
    <section
      data-testid="detail-oauth-card"
      className="flex flex-col items-start gap-item-gap rounded-lg border border-border-subtle p-card-compact"
    >
      <header className="flex w-full flex-wrap items-center justify-between gap-item-gap">
        <h3 className="font-semibold text-sm">
          {isGoogleLogin(provider) ? texts.googleLogin : texts.openaiLogin}
        </h3>
        <Badge variant={isReady ? 'success' : 'warning'} size="2xs" testid="detail-oauth-status">
          {isWaiting && <LoaderCircle aria-hidden className="size-icon-2xs animate-spin" />}
          {isWaiting ? texts.loginWaiting : isReady ? texts.loginReady : texts.loginPending}
        </Badge>
      </header>
      {describe()}
      {error && (
        <p role="alert" className="select-text text-destructive-text text-xs">
          {error}
        </p>
      )}
      <Button
        variant="outline"
        size="sm"
        testid="detail-oauth-login-btn"
        disabled={isStarting}
        onClick={login.start}
      >
        <span data-testid="btn-oauth-login">{isReady ? texts.loginAgain : texts.login}</span>
      </Button>
      <p data-testid="detail-security-card" className="text-muted-foreground text-xs">
        {texts.tokenKept}
      </p>
    </section>
  );
}
