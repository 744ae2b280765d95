import type { AppUpdateClientInfo } from '../app_update_records';
import { request } from './table_entry';

export const appUpdateBridge = {
  getAppUpdateClientInfo: request<void, AppUpdateClientInfo>('desktop:app-update-get-client-info'),
  getAppUpdatePrefs: request<void, unknown>('desktop:app-update-get-prefs'),
  setAppUpdatePrefs: request<unknown, unknown>('desktop:app-update-set-prefs'),
  checkAppUpdate: request<void, unknown>('desktop:app-update-check'),
  downloadAppUpdate: request<void, unknown>('desktop:app-update-download'),
  installAppUpdate: request<void, unknown>('desktop:app-update-install'),
  applyAppUpdate: request<unknown, unknown>('desktop:app-update-apply'),
};
