/*
 * Shows the sign-in state held by a GoogleIdentity and the one button that fits it: sign out with
 * an account, sign in without. The panel keeps no state; clicks go straight to the identity's
 * methods, and what they change comes back through its atom. The badge is a component of its own
 * because the profile's identity card shows it too.
 */
import { useStore } from '@nanostores/react';
import { Loader2, LogIn, LogOut } from 'lucide-react';
import { Badge } from '../design/badge';
import { Button } from '../design/button';
import { useInLocale } from '../texts/bilingual_text';
import { useMessages } from '../texts/message_formatter';
import type { GoogleIdentity } from './google_identity';

/**
 * Holds both languages itself and is resolved by useInLocale, unlike the other texts here, which
 * are looked up by key.
 */
const SIGN_IN_MISSING = {
  zh: '此版本暂不支持登录。',
  en: 'Signing in isn’t available in this version yet.',
};

/**
 * Takes a plain boolean and leaves the test id to the caller, since two of these badges are on the
 * profile page at once.
 */
export function SignInBadge({ isSignedIn, testid }: { isSignedIn: boolean; testid: string }) {
  const t = useMessages();
  return (
    <Badge variant={isSignedIn ? 'success' : 'outline'} size="2xs" testid={testid}>
      {t(isSignedIn ? 'settings.space.googleIdentitySignedIn' : 'settings.space.googleIdentityNotSignedIn')}
    </Badge>
  );
}

export function GoogleIdentityPanel({ identity }: { identity: GoogleIdentity }) {
  const inLocale = useInLocale();
  const t = useMessages();
  // The methods of identity are handed to onClick without being bound. That works because they use
  // the variables of createGoogleIdentity and not this; rewriting them to use this would break
  // both buttons.
  const { accountId, busy, errorText, isMissing } = useStore(identity.state);
  // Either action disables whichever button is shown, so a sign-out can't begin while a login is
  // still waiting for its event.
  const isIdle = busy === 'idle';
  const isSigningIn = busy === 'login';
  // The account is asked for first, so the text about missing support appears only when nobody is
  // signed in. With accountId 'me' and isMissing true it still names 'me'.
  const describe = () => {
    if (accountId) return t('settings.space.googleIdentitySignedInAs', { account: accountId });
    return isMissing ? inLocale(SIGN_IN_MISSING) : t('settings.space.googleIdentityNotSignedInDesc');
  };
  return (
    <div
      data-testid="google-identity-panel"
      className="flex flex-col gap-card-gap rounded-lg border border-border-subtle bg-muted/subtle p-card-compact"
    >
      <div className="flex items-center gap-panel">
        <div className="flex min-w-none flex-1 flex-col gap-item-gap-xs">
          <h3 className="flex items-center gap-item-gap font-medium text-sm">
            {t('settings.space.googleIdentityTitle')}
            <SignInBadge isSignedIn={accountId !== null} testid="google-identity-status" />
          </h3>
          <p
            data-testid={accountId ? 'google-identity-account' : 'google-identity-unauthenticated'}
            className="break-words text-muted-foreground text-xs"
          >
            {describe()}
          </p>
        </div>
        {accountId ? (
          <Button
            variant="outline"
            size="sm"
            testid="google-identity-sign-out"
            disabled={!isIdle}
            onClick={identity.signOut}
          >
            {busy === 'logout' ? <Loader2 aria-hidden className="animate-spin" /> : <LogOut aria-hidden />}
            {t('settings.space.googleIdentitySignOut')}
          </Button>
        ) : (
          <Button
            size="sm"
            testid="google-identity-sign-in"
            disabled={!isIdle || isMissing}
            onClick={identity.signIn}
          >
            {isSigningIn ? <Loader2 aria-hidden className="animate-spin" /> : <LogIn aria-hidden />}
            {t(
              isSigningIn ? 'settings.space.googleIdentitySigningIn' : 'settings.space.googleIdentitySignIn',
            )}
          </Button>
        )}
      </div>
      {errorText && (
        <p
          role="alert"
          data-testid="google-identity-error"
          className="select-text break-words text-destructive-text text-xs"
        >
          {errorText}
        </p>
      )}
    </div>
  );
}
