/*
 * Binds the interface's calls for updating the application to bridge members of the same names.
 * Requests ask for information or start a step and are given `bridgeUnavailable` for the case
 * without a bridge; listeners hear how an update proceeds.
 */
import { bridgeUnavailable, listenerOperation, requestOperation } from './bridge_operation';

export const getAppUpdateClientInfo = requestOperation('getAppUpdateClientInfo', bridgeUnavailable);
export const getAppUpdatePrefs = requestOperation('getAppUpdatePrefs', bridgeUnavailable);
export const setAppUpdatePrefs = requestOperation('setAppUpdatePrefs', bridgeUnavailable);
export const checkAppUpdate = requestOperation('checkAppUpdate', bridgeUnavailable);
export const downloadAppUpdate = requestOperation('downloadAppUpdate', bridgeUnavailable);
/** Ends the application and installs the downloaded package. */
export const installAppUpdate = requestOperation('installAppUpdate', bridgeUnavailable);
export const applyAppUpdate = requestOperation('applyAppUpdate', bridgeUnavailable);

/**
 * Listeners are given no refusal, unlike the requests above. Each name has to match its bridge
 * member exactly.
 */
export const onAppUpdateDownloadProgress = listenerOperation('onAppUpdateDownloadProgress');
export const onAppUpdateDownloaded = listenerOperation('onAppUpdateDownloaded');
export const onAppUpdateStartupResult = listenerOperation('onAppUpdateStartupResult');
export const onAppUpdateAvailable = listenerOperation('onAppUpdateAvailable');
export const onAppUpdateApplied = listenerOperation('onAppUpdateApplied');
