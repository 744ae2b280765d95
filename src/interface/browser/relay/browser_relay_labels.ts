/*
 * Turns typed message keys into the text to display. Two constant tables give short names to
 * catalog keys, and resolveRelayTranslation takes a key from either and formats it unless the
 * caller brings its own wording. The tables hold keys and no finished text, so nothing is tied to
 * a locale when the module loads: the lookup happens at each call. Some short names, such as
 * statusConnected, stand in both tables but lead to different keys, so spreading one table into
 * the other would lose entries.
 */
import { formatMessage } from '../../texts/message_formatter';

/** The texts of the relay's card in the settings. */
export const BROWSER_RELAY_I18N_KEYS = {
  title: 'settings.space.browserRelay.title',
  subtitle: 'settings.space.browserRelay.subtitle',
  badgeBeta: 'settings.space.browserRelay.badgeBeta',
  statusOffline: 'settings.space.browserRelay.statusOffline',
  statusListening: 'settings.space.browserRelay.statusListening',
  statusConnected: 'settings.space.browserRelay.statusConnected',
  statusError: 'settings.space.browserRelay.statusError',
  connectedBrowsersTitle: 'settings.space.browserRelay.connectedBrowsersTitle',
  connectedBrowsersEmpty: 'settings.space.browserRelay.connectedBrowsersEmpty',
  attachedCountSuffix: 'settings.space.browserRelay.attachedCountSuffix',
  portLabel: 'settings.space.browserRelay.portLabel',
  portSave: 'settings.space.browserRelay.portSave',
  portHint: 'settings.space.browserRelay.portHint',
  tokenLabel: 'settings.space.browserRelay.tokenLabel',
  tokenShow: 'settings.space.browserRelay.tokenShow',
  tokenHide: 'settings.space.browserRelay.tokenHide',
  tokenCopy: 'settings.space.browserRelay.tokenCopy',
  tokenRotate: 'settings.space.browserRelay.tokenRotate',
  copyPairingInfo: 'settings.space.browserRelay.copyPairingInfo',
  encryptedBadge: 'settings.space.browserRelay.encryptedBadge',
  exportTitle: 'settings.space.browserRelay.exportTitle',
  exportPathLabel: 'settings.space.browserRelay.exportPathLabel',
  exportButton: 'settings.space.browserRelay.exportButton',
  exportingButton: 'settings.space.browserRelay.exportingButton',
  revealFinderButton: 'settings.space.browserRelay.revealFinderButton',
  guideTitle: 'settings.space.browserRelay.guideTitle',
  guideStep1: 'settings.space.browserRelay.guideStep1',
  guideStep2: 'settings.space.browserRelay.guideStep2',
  guideStep3: 'settings.space.browserRelay.guideStep3',
  securityTitle: 'settings.space.browserRelay.securityTitle',
  securityRuleAttach: 'settings.space.browserRelay.securityRuleAttach',
  securityRuleBanner: 'settings.space.browserRelay.securityRuleBanner',
  securityRuleLocal: 'settings.space.browserRelay.securityRuleLocal',
  refreshButton: 'settings.space.browserRelay.refreshButton',
  toastExportSuccess: 'settings.space.browserRelay.toastExportSuccess',
  toastExportError: 'settings.space.browserRelay.toastExportError',
  toastCopyToken: 'settings.space.browserRelay.toastCopyToken',
  toastCopyPairing: 'settings.space.browserRelay.toastCopyPairing',
  toastRotateSuccess: 'settings.space.browserRelay.toastRotateSuccess',
  toastPortSaved: 'settings.space.browserRelay.toastPortSaved',
  toastPortInvalid: 'settings.space.browserRelay.toastPortInvalid',
  toastBridgeUnavailable: 'settings.space.browserRelay.toastBridgeUnavailable',
} as const;

/** The texts of the relay's bar in the browser screen. */
export const RELAY_STATUS_BAR_I18N_KEYS = {
  driverBadge: 'browser.relay.driverBadge',
  statusConnected: 'browser.relay.statusConnected',
  statusListening: 'browser.relay.statusListening',
  statusOffline: 'browser.relay.statusOffline',
  noBrowsers: 'browser.relay.noBrowsers',
  noAttachedTabs: 'browser.relay.noAttachedTabs',
  switchTabTitle: 'browser.relay.switchTabTitle',
  detachTab: 'browser.relay.detachTab',
  detachAll: 'browser.relay.detachAll',
  openSettings: 'browser.relay.openSettings',
  debuggingBannerHint: 'browser.relay.debuggingBannerHint',
  toastDetached: 'browser.relay.toastDetached',
  toastDetachFailed: 'browser.relay.toastDetachFailed',
} as const;

/**
 * The union of the values in both tables, such as 'settings.space.browserRelay.title' or
 * 'browser.relay.detachTab'. It follows the tables by itself, so a new entry needs no change here.
 * This works because both are declared as const: without that the values would widen to string,
 * and the union would let through any text, misspelled keys included.
 */
type RelayTextKey =
  | (typeof BROWSER_RELAY_I18N_KEYS)[keyof typeof BROWSER_RELAY_I18N_KEYS]
  | (typeof RELAY_STATUS_BAR_I18N_KEYS)[keyof typeof RELAY_STATUS_BAR_I18N_KEYS];

/** A label as the caller wants it, else as the catalogs have it. */
export function resolveRelayTranslation(key: RelayTextKey, override?: string | null): string {
  // An empty override counts as none, because || passes over '' as well as null and undefined.
  // With ?? an empty string would win and the label would be blank. An override of 'Stop' comes
  // back unchanged, and formatMessage isn't called.
  return override || formatMessage(key);
}
