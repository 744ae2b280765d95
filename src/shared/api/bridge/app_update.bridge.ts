import type {
  AppUpdateApplyResult,
  AppUpdateCheckResult,
  AppUpdateClientInfo,
  AppUpdateDownloadResult,
  AppUpdatePrefs,
} from '../app_update_records';
import { request } from './table_entry';

export const appUpdateBridge = {
  getAppUpdateClientInfo: request<void, AppUpdateClientInfo>('desktop:app-update-get-client-info'),
  getAppUpdatePrefs: request<void, AppUpdatePrefs>('desktop:app-update-get-prefs'),
  setAppUpdatePrefs: request<Partial<AppUpdatePrefs>, AppUpdatePrefs>('desktop:app-update-set-prefs'),
  checkAppUpdate: request<void, AppUpdateCheckResult>('desktop:app-update-check'),
  downloadAppUpdate: request<void, AppUpdateDownloadResult>('desktop:app-update-download'),
  installAppUpdate: request<void, void>('desktop:app-update-install'),
  applyAppUpdate: request<{ simulate?: boolean } | undefined, AppUpdateApplyResult>(
    'desktop:app-update-apply',
  ),
};
