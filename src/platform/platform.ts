import type { AppPort } from './app_port';
import type { BridgePort } from './bridge_port';
import type { DesktopPort } from './desktop_port';
import type { SessionsPort } from './session_port';
import type { ViewsPort } from './view_port';
import type { WindowsPort } from './window_port';

/** Everything that the host takes from the desktop underneath. A driver builds it once per process. */
export interface Platform {
  readonly app: AppPort;
  readonly windows: WindowsPort;
  readonly bridge: BridgePort;
  readonly sessions: SessionsPort;
  readonly views: ViewsPort;
  readonly desktop: DesktopPort;
}
