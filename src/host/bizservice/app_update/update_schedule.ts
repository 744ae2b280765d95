import type { WindowPort } from '../../../platform/window_port';
import type { AppUpdatePrefs } from '../../../shared/api/app_update_records';
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import { HOUR_MS } from '../../../shared/durations';
import { pushToPage } from '../window/window_push';
import type { AppUpdateService } from './app_update_service';

const periods: Record<AppUpdatePrefs['autoCheckInterval'], number> = {
  hourly: HOUR_MS,
  every_4h: 4 * HOUR_MS,
  daily: 24 * HOUR_MS,
};

interface UpdateScheduleOptions {
  updates: Pick<AppUpdateService, 'getPrefs' | 'setPrefs' | 'check' | 'download' | 'applyUpdate'>;
}

/** Looks for updates without the user, and installs them as far as the preferences allow. */
export class UpdateSchedule {
  private timer: NodeJS.Timeout | undefined;
  private isRunning = false;

  constructor(private readonly options: UpdateScheduleOptions) {}

  /** Every change begins the time to the next check anew. */
  async setPrefs(patch: unknown): Promise<AppUpdatePrefs> {
    const prefs = await this.options.updates.setPrefs(patch);
    this.follow(prefs);
    return prefs;
  }

  /** Once, when the first window is there; that one hears of an update that the user has to allow. */
  async maybeStartupCheck(window: WindowPort | undefined): Promise<void> {
    const { updates } = this.options;
    const prefs = updates.getPrefs();
    this.follow(prefs);
    if (!prefs.periodicCheckEnabled) return;
    if (prefs.unattendedAutoUpdate) {
      await this.runUnattendedCheckAndApply();
      return;
    }
    const result = await updates.check();
    if (window) pushToPage(window, pushesBridge.onAppUpdateStartupResult, result);
  }

  private follow({ periodicCheckEnabled, autoCheckInterval }: AppUpdatePrefs): void {
    clearInterval(this.timer);
    this.timer = periodicCheckEnabled
      ? setInterval(() => void this.runUnattendedCheckAndApply(), periods[autoCheckInterval]).unref()
      : undefined;
  }

  private async runUnattendedCheckAndApply(): Promise<void> {
    if (this.isRunning) return;
    this.isRunning = true;
    try {
      await this.checkAndApply();
    } catch (error) {
      console.warn('[app_update_service] runUnattendedCheckAndApply error:', error);
    }
    this.isRunning = false;
  }

  private async checkAndApply(): Promise<void> {
    const { updates } = this.options;
    const { periodicCheckEnabled, unattendedAutoUpdate } = updates.getPrefs();
    if (!periodicCheckEnabled) return;
    const { status, mode } = await updates.check();
    if (status !== 'available' || !unattendedAutoUpdate || mode !== 'delta') return;
    if ((await updates.download()).status !== 'ok') return;
    const { error } = await updates.applyUpdate({ isUnattended: true });
    if (error !== undefined) console.warn('[app_update_service] The update was not installed:', error);
  }
}
