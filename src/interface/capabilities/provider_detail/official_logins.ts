/*
 * Holds one Google login and one OpenAI device login at module level and picks between them for a
 * provider. A sign-in that ends in either login or is announced by a page event leads to the same
 * step: the capability catalog is refreshed, then the listeners run. Page and daemon events are
 * followed from the call of followOfficialLogins until its returned function is called.
 */
import { recordOf, textOf } from '../../../shared/api/json_record';
import type { ProviderRecord } from '../../../shared/api/provider_records';
import { openExternal } from '../../data/clipboard_operations';
import {
  onDeviceLoginEvent,
  onGoogleIdentityEvent,
  startDeviceLogin,
  startGoogleIdentityLogin,
} from '../../data/identity_operations';
import { pageEvents } from '../../stores/page_events';
import { capabilityCatalog } from '../capability_catalog';
import { createOfficialLogin } from './official_login';

/** Fired by other parts of the page that have signed somebody in. */
const LOGIN_COMPLETE_EVENT = 'tessarin:oauth-login-complete';

/**
 * A set, so the same function registered twice runs once, and one removal ends it.
 */
const listeners = new Set<() => void>();

/** Calls back whenever the providers have been read after a sign-in. */
export function onSignedIn(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/**
 * Listeners run after the awaited refresh, so they find the new catalog; if it rejects, none is
 * called.
 */
async function readAccounts(): Promise<void> {
  await capabilityCatalog.refresh();
  for (const listener of listeners) listener();
}

const googleLogin = createOfficialLogin({
  start: startGoogleIdentityLogin,
  address: 'https://accounts.google.com',
  open: openExternal,
  onComplete: readAccounts,
});
const openaiLogin = createOfficialLogin({
  start: () => startDeviceLogin({ providerId: 'openai' }),
  address: 'https://auth.openai.com/codex/device',
  open: openExternal,
  onComplete: readAccounts,
});

export const isGoogleLogin = ({ name, officialProvider = '' }: ProviderRecord): boolean =>
  `${name} ${officialProvider}`.toLowerCase().includes('antigravity');

/**
 * Whatever does not match as a Google login gets the OpenAI one, with no third case.
 */
export const officialLoginOf = (provider: ProviderRecord) =>
  isGoogleLogin(provider) ? googleLogin : openaiLogin;

function followPage(event: Event): void {
  const detail = recordOf(event instanceof CustomEvent ? event.detail : undefined);
  // An event that lacks either the provider or the account is ignored.
  if (textOf(detail, 'itemId', 'providerId') && textOf(detail, 'accountId', 'email')) void readAccounts();
}

/** Keeps up with the sign-ins, whether or not one is looked at, until the returned function is called. */
export function followOfficialLogins(): () => void {
  pageEvents.addEventListener(LOGIN_COMPLETE_EVENT, followPage);
  const removals = [onGoogleIdentityEvent(googleLogin.follow), onDeviceLoginEvent(openaiLogin.follow)];
  return () => {
    pageEvents.removeEventListener(LOGIN_COMPLETE_EVENT, followPage);
    for (const remove of removals) remove();
  };
}
