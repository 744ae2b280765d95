/*
 * Keeps the state of the Google sign-in in one atom and offers start, signIn and signOut to change
 * it. Both the status that is read and the events that are pushed end up in that atom, which
 * callers can only read. Starting a login merely sets it going: the outcome comes as an event, so
 * start has to be called first or busy would stay at 'login'. Signing out instead reads the status
 * again to learn the result.
 */
import { atom, readonlyType } from 'nanostores';
import { failureDetails, hostFailures } from '../../shared/api/failure';
import type { GoogleIdentityEvent } from '../../shared/api/identity_records';
import { formatErrorMessage } from '../design/notify';
import { changerOf } from '../stores/change_state';
import type { FormatMessage } from '../texts/message_formatter';

export interface GoogleIdentityState {
  /** The signed-in account. */
  accountId: string | null;
  /**
   * Stays 'login' after signIn has resolved, until a success or error event arrives.
   */
  busy: 'idle' | 'login' | 'logout';
  errorText: string | null;
  /** The host knows no sign-in. */
  isMissing: boolean;
}

interface GoogleIdentitySurroundings {
  getGoogleIdentityStatus(): Promise<GoogleIdentityEvent>;
  startGoogleIdentityLogin(): Promise<unknown>;
  logoutGoogleIdentity(): Promise<unknown>;
  onGoogleIdentityEvent(listener: (event: GoogleIdentityEvent) => void): () => void;
  notify: { success(message: string): unknown; error(message: string, description: string): unknown };
  formatMessage: FormatMessage;
}

/** The sign-in that goes through the system's browser; what it comes to arrives as events. */
export function createGoogleIdentity(surroundings: GoogleIdentitySurroundings) {
  const { notify, formatMessage: t } = surroundings;
  const state = atom<GoogleIdentityState>({
    accountId: null,
    busy: 'idle',
    errorText: null,
    isMissing: false,
  });
  const change = changerOf(state);
  // An empty message counts as none and gets the general text too.
  const errorTextOf = ({ errorMessage }: GoogleIdentityEvent) =>
    errorMessage || t('settings.space.googleIdentityStatusError');

  // Overwrites account and error together, so an answer that is neither success nor error, such as
  // {}, clears both. It leaves busy alone, as a status may be read in the middle of signing out.
  const applyStatus = (event: GoogleIdentityEvent) =>
    change({
      accountId: (event.eventType === 'success' && event.accountId) || null,
      errorText: event.eventType === 'error' ? errorTextOf(event) : null,
    });

  // Puts a failed read into the state instead of rejecting, which is why start needn't await it.
  async function readStatus(): Promise<void> {
    try {
      applyStatus(await surroundings.getGoogleIdentityStatus());
    } catch (failure) {
      const { code } = failureDetails(failure);
      if (code === hostFailures.missingFeature) change({ isMissing: true });
      // A page outside the desktop has nobody to sign in, and no fault either.
      else if (code !== hostFailures.noBridge) change({ errorText: formatErrorMessage(failure) });
    }
  }

  // An error here leaves accountId as it is, unlike applyStatus: a failed login attempt doesn't
  // sign out the account already there.
  function receive(event: GoogleIdentityEvent): void {
    if (event.eventType === 'success') {
      change({ busy: 'idle' });
      applyStatus(event);
      notify.success(t('settings.space.googleIdentityLoginSuccess'));
    } else if (event.eventType === 'error') {
      change({ busy: 'idle', errorText: errorTextOf(event) });
    } else if (event.eventType === 'prompt') {
      change({ busy: 'login' });
    }
  }

  return {
    state: readonlyType(state),

    // Listens before it reads, so an event that comes during the read isn't missed. The caller
    // must call the returned function to stop listening.
    start(): () => void {
      const stop = surroundings.onGoogleIdentityEvent(receive);
      readStatus();
      return stop;
    },

    async signIn(): Promise<void> {
      change({ busy: 'login', errorText: null });
      try {
        await surroundings.startGoogleIdentityLogin();
      } catch (failure) {
        change({ busy: 'idle', errorText: formatErrorMessage(failure) });
      }
    },

    async signOut(): Promise<void> {
      change({ busy: 'logout' });
      try {
        await surroundings.logoutGoogleIdentity();
        notify.success(t('settings.space.googleIdentityLogoutSuccess'));
        // This read is what clears accountId. If the logout is refused, it isn't reached and the
        // account stays.
        await readStatus();
      } catch (failure) {
        const message = formatErrorMessage(failure);
        change({ errorText: message });
        notify.error(message, t('settings.space.googleIdentityLogoutFailed'));
      }
      // Both outcomes end here, and only after the second read, so the buttons stay disabled until
      // the account shown is settled.
      change({ busy: 'idle' });
    },
  };
}

export type GoogleIdentity = ReturnType<typeof createGoogleIdentity>;
