import { mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Platform } from '../../platform/platform';
import { messageOf } from '../../shared/api/failure';
import { WINDOW_PARTITION } from '../common/constants/app_constants';
import { truncateDaemonLogTail } from '../common/daemon_text_masking';
import { buildStartupErrorPageUrl } from './startup_error_page';

/** Says why the application can't start: in a window, and in one sentence for whoever started it. */
export function showStartFailure({ app, windows }: Platform, error: unknown): void {
  const reason = truncateDaemonLogTail(messageOf(error));
  console.error(`tessarin can't start: ${reason}`);
  if (!app.hasDisplay) {
    app.exit(1);
    return;
  }
  // The application's own profile may be what is at fault.
  const folder = mkdtempSync(join(app.getPath('temp'), 'tessarin-'));
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }));
  app.setPath('userData', folder);
  app.setPath('sessionData', folder);
  app.allWindowsClosed.subscribe(() => app.exit(1));
  // Another build may start where this one couldn't.
  app.successorArrived.subscribe((refuse, isSameBuild) => (isSameBuild ? refuse() : app.exit(1)));
  for (const signal of ['SIGTERM', 'SIGINT'] as const) process.on(signal, () => app.exit(1));
  const showReason = () => {
    const { page } = windows.create({
      width: 760,
      height: 480,
      minimumWidth: 480,
      minimumHeight: 320,
      title: 'tessarin',
      backgroundColor: '#0c0f14',
      bridgeScriptPath: '',
      partition: WINDOW_PARTITION,
    });
    page.loadUrl(buildStartupErrorPageUrl('folders', reason)).catch(() => app.exit(1));
  };
  app.requestSingleInstanceLock();
  if (app.isReady) showReason();
  else app.ready.subscribe(showReason);
}
