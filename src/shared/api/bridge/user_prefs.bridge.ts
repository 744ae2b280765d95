import { request } from './table_entry';

export const userPrefsBridge = {
  getUserPreferences: request<void, unknown>('desktop:user-preferences-get'),
  setUserPreferences: request<unknown, unknown>('desktop:user-preferences-set'),
};
