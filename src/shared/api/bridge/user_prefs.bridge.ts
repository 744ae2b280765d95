/*
 * Describes the requests that read and store the user's preferences.
 */
import type { UserPreferences } from '../user_preferences';
import { request } from './table_entry';

/**
 * Storing takes the full UserPreferences type, not a part of it, answers a boolean, and is
 * `announced` to the other windows.
 */
export const userPrefsBridge = {
  getUserPreferences: request<void, UserPreferences>('desktop:user-preferences-get', 'reads'),
  setUserPreferences: request<UserPreferences, boolean>('desktop:user-preferences-set', 'announced'),
};
