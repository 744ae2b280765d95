/*
 * Declares the calls with which a window reads and sets update preferences and checks for,
 * downloads and installs a version, each bound to its channel and types.
 */
import type {
  AppUpdateApplyResult,
  AppUpdateCheckResult,
  AppUpdateClientInfo,
  AppUpdateDownloadResult,
  AppUpdatePrefs,
} from '../app_update_records';
import { request } from './table_entry';

/**
 * The setter takes only the preferences that change but answers with a whole record, so a caller
 * can replace its copy with the answer. A check or a download can report failure in the `status`
 * of its result, so an answer alone doesn't mean success.
 */
export const appUpdateBridge = {
  getAppUpdateClientInfo: request<void, AppUpdateClientInfo>('desktop:app-update-get-client-info', 'reads'),
  getAppUpdatePrefs: request<void, AppUpdatePrefs>('desktop:app-update-get-prefs', 'reads'),
  setAppUpdatePrefs: request<Partial<AppUpdatePrefs>, AppUpdatePrefs>(
    'desktop:app-update-set-prefs',
    'unannounced',
  ),
  checkAppUpdate: request<void, AppUpdateCheckResult>('desktop:app-update-check', 'announced'),
  downloadAppUpdate: request<void, AppUpdateDownloadResult>('desktop:app-update-download', 'announced'),
  installAppUpdate: request<void, void>('desktop:app-update-install', 'announced'),
  applyAppUpdate: request<{ simulate?: boolean } | undefined, AppUpdateApplyResult>(
    'desktop:app-update-apply',
    'announced',
  ),
};
