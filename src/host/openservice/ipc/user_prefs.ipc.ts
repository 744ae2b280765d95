/*
 * Answers the two preference requests from one service; the binding plays no part, so all windows
 * registered here read and change the same preferences.
 */
import { userPrefsBridge } from '../../../shared/api/bridge/user_prefs.bridge';
import type { UserPrefsBizService } from '../../bizservice/user_prefs/user_prefs_bizservice';
import type { IpcGate } from './gate';

export function registerUserPrefsIpc(ipcGate: IpcGate, userPrefs: UserPrefsBizService): void {
  ipcGate.handle(userPrefsBridge.getUserPreferences, () => userPrefs.getUserPreferences());
  ipcGate.handle(userPrefsBridge.setUserPreferences, (_binding, change) =>
    userPrefs.setUserPreferences(change),
  );
}
