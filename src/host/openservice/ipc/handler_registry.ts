/*
 * Wires the services of the host to the bridge by handing the gate and the dependencies to one
 * handler group after another. Many groups need only the gate and the rpc to the daemon; others
 * also get a service, a folder or a desktop capability. The function returns nothing and keeps no
 * state of its own: what remains after the call is the handlers that the groups have put on the
 * gate. The requests of registerMainIpc are registered by a separate call.
 */
import type { DesktopPort } from '../../../platform/desktop_port';
import type { SessionPort } from '../../../platform/session_port';
import type { ViewsPort } from '../../../platform/view_port';
import type { AppUpdateService } from '../../bizservice/app_update/app_update_service';
import type { UpdateSchedule } from '../../bizservice/app_update/update_schedule';
import type { BrowserProxyService } from '../../bizservice/browser/browser_proxy_service';
import type { RelayBroker } from '../../bizservice/browser/relay_broker';
import type { RelayExtensionExporter } from '../../bizservice/browser/relay_extension_exporter';
import type { OwnedDaemon } from '../../bizservice/daemon/owned_daemon';
import type { ProcessSampler } from '../../bizservice/perf/process_sampler';
import type { UserPrefsBizService } from '../../bizservice/user_prefs/user_prefs_bizservice';
import type { VoiceBizService } from '../../bizservice/voice/voice_bizservice';
import type { HostState } from '../../bizservice/window/host_state';
import type { UnsavedWork } from '../../bizservice/window/unsaved_work';
import type { WindowBizService } from '../../bizservice/window/window_bizservice';
import type { PerfHistoryStore } from '../../call/perf_history/perf_history_store';
import { resolveProjectsDir } from '../../common/data_dir';
import { registerAppUpdateIpc } from './app_update.ipc';
import { registerAssistantIpc } from './assistant.ipc';
import { registerBrowserIpc } from './browser.ipc';
import { registerBrowserRelayIpc } from './browser_relay.ipc';
import { registerCapabilitiesIpc } from './capabilities.ipc';
import { registerChatQueueIpc } from './chat_queue.ipc';
import { registerConnectionIpc } from './connection.ipc';
import { registerCutloomIpc } from './cutloom.ipc';
import { registerExtensionIpc } from './extension.ipc';
import { registerFileIpc } from './file.ipc';
import type { IpcGate } from './gate';
import type { DaemonRpc, IpcHostCapabilities } from './handler_ports';
import { registerMobileIpc } from './mobile.ipc';
import { registerModelIpc } from './model.ipc';
import { registerPerfIpc } from './perf.ipc';
import { registerProjectIpc } from './project.ipc';
import { registerProviderIpc } from './provider.ipc';
import { registerSessionIpc } from './session.ipc';
import { registerTaskIpc } from './task.ipc';
import { registerTeamIpc } from './team.ipc';
import { registerTriggerIpc } from './trigger.ipc';
import { refuseUnservedChannels } from './unserved_channels';
import { registerUserPrefsIpc } from './user_prefs.ipc';
import { registerVaultIpc } from './vault.ipc';
import { registerVoiceIpc } from './voice.ipc';
import { registerWindowIpc } from './window.ipc';
import { registerWorkspaceIpc } from './workspace.ipc';

/**
 * What the groups need between them. Some fields are narrowed with Pick, so a caller can pass a
 * small object with just the named methods, as the registry test does for ownedDaemon and session.
 */
interface LeafIpcHandlerOptions {
  gate: IpcGate;
  rpc: DaemonRpc;
  /**
   * Narrower than desktop: the open dialog, external links and showing a file in its folder. One
   * object may fill both fields, as in the registry test.
   */
  host: IpcHostCapabilities;
  desktop: DesktopPort;
  ownedDaemon: Pick<OwnedDaemon, 'forgetFailures'>;
  /** The default browsing session, which holds the cookies of a signed-in daemon. */
  session: Pick<SessionPort, 'getCookies'>;
  windowBizService: WindowBizService;
  unsavedWork: UnsavedWork;
  state: Pick<HostState, 'openWindowIds'>;
  userPrefsBizService: UserPrefsBizService;
  appUpdateService: AppUpdateService;
  updateSchedule: UpdateSchedule;
  voiceBizService: VoiceBizService;
  processSampler: ProcessSampler;
  perfHistoryStore: PerfHistoryStore;
  proxyService: BrowserProxyService;
  relayExporter: RelayExtensionExporter;
  relayBroker: RelayBroker;
  views: ViewsPort;
  /**
   * The directory that the file, workspace and vault groups receive, as opposed to shownDataDir,
   * which is meant for display.
   */
  providerDataDir: string;
  profileDir: string;
  /** The data directory as the user sees it. */
  shownDataDir: string;
}

/** Puts every handler group behind the gate, once, before the first window loads. */
export function registerLeafIpcHandlers(options: LeafIpcHandlerOptions): void {
  // providerDataDir goes by the name dataDir from here on.
  const { gate, rpc, host, desktop, providerDataDir: dataDir } = options;
  // Takes the whole options object, as do the perf, update, browser and relay groups further down.
  // Renaming a field of the options therefore affects those groups too.
  registerWindowIpc(options);
  registerUserPrefsIpc(gate, options.userPrefsBizService);
  registerSessionIpc({ gate, rpc });
  registerProjectIpc({ gate, rpc });
  registerModelIpc({ gate, rpc });
  registerFileIpc({ gate, rpc, host, clipboard: desktop.clipboard, dataDir });
  // resolveProjectsDir runs once, here at registration, and not for each request.
  registerWorkspaceIpc({
    gate,
    rpc,
    host,
    shell: desktop,
    ownFolders: { dataDir, profileDir: options.profileDir, projectsDir: resolveProjectsDir() },
  });
  registerChatQueueIpc({ gate, rpc });
  // The exception to the naming above: this dataDir is the display form, such as the ~ of the
  // registry test, and so must not be swapped with the real directory.
  registerConnectionIpc({ gate, ownedDaemon: options.ownedDaemon, dataDir: options.shownDataDir });
  registerAssistantIpc({ gate, rpc });
  registerVaultIpc({ gate, dataDir, session: options.session });
  registerCapabilitiesIpc({ gate, rpc });
  registerTeamIpc({ gate, rpc });
  registerProviderIpc({ gate, rpc });
  registerExtensionIpc({ gate, rpc });
  registerTriggerIpc({ gate, rpc });
  registerCutloomIpc({ gate, rpc });
  registerTaskIpc({ gate, rpc });
  registerMobileIpc({ gate, rpc });
  registerVoiceIpc(gate, options.voiceBizService);
  registerPerfIpc(options);
  registerAppUpdateIpc(options);
  registerBrowserIpc(options);
  registerBrowserRelayIpc(options);
  // Gets the same gate as the groups, so a channel handled both there and by a group would have
  // two handlers, which the bridge of the registry test refuses.
  refuseUnservedChannels(gate);
}
