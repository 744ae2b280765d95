/*
 * Forwards the page's app-update requests to the update service, except that changed preferences
 * go to the update schedule. Handlers pass results straight back, apart from the install request,
 * which starts the work and doesn't wait for it.
 */
import { appUpdateBridge } from '../../../shared/api/bridge/app_update.bridge';
import { recordOf } from '../../../shared/api/json_record';
import type { AppUpdateService } from '../../bizservice/app_update/app_update_service';
import type { UpdateSchedule } from '../../bizservice/app_update/update_schedule';
import type { IpcGate } from './gate';

interface AppUpdateIpcOptions {
  gate: IpcGate;
  appUpdateService: AppUpdateService;
  updateSchedule: UpdateSchedule;
}

export function registerAppUpdateIpc(options: AppUpdateIpcOptions): void {
  const { gate, appUpdateService: updates, updateSchedule } = options;
  gate.handle(appUpdateBridge.getAppUpdateClientInfo, () => updates.getClientInfo());
  gate.handle(appUpdateBridge.getAppUpdatePrefs, () => updates.getPrefs());
  // Preferences are read from the service but written through the schedule, so a change made here
  // passes through it.
  gate.handle(appUpdateBridge.setAppUpdatePrefs, (_binding, patch) => updateSchedule.setPrefs(patch));
  gate.handle(appUpdateBridge.checkAppUpdate, () => updates.check());
  gate.handle(appUpdateBridge.downloadAppUpdate, () => updates.download());
  // Simulates on a literal true; the string 'true' applies the update for real.
  gate.handle(appUpdateBridge.applyAppUpdate, (_binding, payload) =>
    updates.applyUpdate({ simulate: recordOf(payload).simulate === true }),
  );
  // Answers at once: the page may be gone before the update is in place.
  gate.handle(appUpdateBridge.installAppUpdate, () => {
    // The page already has its answer, so a reported failure goes to the log.
    void updates.applyUpdate().then(({ success, error }) => {
      if (!success) console.warn('[app_update_service] The update was not installed:', error);
    });
  });
}
