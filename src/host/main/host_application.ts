/*
 * Puts the desktop application together: it builds the services, joins them by callbacks,
 * registers the IPC handlers and the application's events, and opens the first window once the
 * platform is ready. Many callbacks name constants that are declared further down, such as
 * updateWatch, loader or shutdown, so none of them may run before runHost has passed those
 * declarations. HostState is shared throughout: it holds the window bindings and the flags of
 * quitting, which handlers check before they open anything. News of the daemon flows from
 * OwnedDaemon and WindowLink to UpdateWatch, and the ways to end the application meet in
 * HostShutdown.
 */
import { join } from 'node:path';
import type { Platform } from '../../platform/platform';
import type { WindowPort } from '../../platform/window_port';
import { pushesBridge } from '../../shared/api/bridge/pushes.bridge';
import { AppUpdateService } from '../bizservice/app_update/app_update_service';
import { UpdateSchedule } from '../bizservice/app_update/update_schedule';
import { UpdateWatch } from '../bizservice/app_update/update_watch';
import { cleanupAllAssistantChatStreams, cleanupAllChatStreams } from '../bizservice/chat_stream/stream_lane';
import { invokeHubReadWithReconnect } from '../bizservice/daemon/daemon_read';
import { OwnedDaemon } from '../bizservice/daemon/owned_daemon';
import { judgeFailedDaemon } from '../bizservice/daemon/startup_error';
import { HubEventRouter } from '../bizservice/hub_event/hub_event_router';
import { RunningTurns } from '../bizservice/hub_event/running_turns';
import { ProcessSampler } from '../bizservice/perf/process_sampler';
import { UserPrefsBizService } from '../bizservice/user_prefs/user_prefs_bizservice';
import { VoiceBizService } from '../bizservice/voice/voice_bizservice';
import { HostState } from '../bizservice/window/host_state';
import { RelayBrokerSync } from '../bizservice/window/relay_broker_sync';
import { SpaceMenuService } from '../bizservice/window/space_menu_service';
import { UnsavedWork } from '../bizservice/window/unsaved_work';
import type { AppEnvironment, WindowBinding } from '../bizservice/window/window_binding';
import { WindowBizService } from '../bizservice/window/window_bizservice';
import { WindowLink } from '../bizservice/window/window_link';
import { pushToPage } from '../bizservice/window/window_push';
import {
  findDaemonFile,
  removeDamagedCopy,
  resolveDaemonExecutable,
  resolveInstalledDaemon,
} from '../call/daemon_proc/daemon_path_resolver';
import { readBundledBuildMeta } from '../call/install/build_meta';
import {
  isRuntimeRendererUrl,
  moveRuntimeRenderers,
  resolveActiveDistIndexPath,
  resolveActiveRuntimeRenderer,
  resolveBundledDistIndexPath,
} from '../call/install/runtime_renderer';
import { UpdateTrial } from '../call/install/update_trial';
import { PerfHistoryStore } from '../call/perf_history/perf_history_store';
import { UserPrefsStorage } from '../call/storage/user_prefs_storage';
import { WindowAdapter } from '../call/window/window_adapter';
import { WINDOW_PARTITION } from '../common/constants/app_constants';
import { presentStatusDataDir } from '../common/data_dir';
import { removeLeftovers } from '../common/leftovers';
import {
  flushLogger,
  flushLoggerSync,
  initFileLogger,
  installConsoleCapture,
  logEvent,
} from '../common/logger';
import { captureRendererConsole } from '../common/page_console_capture';
import { nativeTexts } from '../common/texts/native_texts';
import { classifyUrlNavigation } from '../domainservice/browser/navigation_policy';
import { adaptHubBrowserRelayEvent } from '../domainservice/browser/relay_status';
import { adaptBrowserSessionStatus } from '../domainservice/browser/session_status_adapter';
import { createIpcSecurityGate } from '../openservice/ipc/gate';
import type { DaemonRpc, IpcHostCapabilities } from '../openservice/ipc/handler_ports';
import { registerLeafIpcHandlers } from '../openservice/ipc/handler_registry';
import { registerMainIpc } from '../openservice/ipc/main.ipc';
import { type EnvironmentHints, resolveAppEnv } from './app_environment';
import { authorizeTaskArtifact, registerAudioCapturePermission } from './audio_capture_permission';
import { BrowserServices } from './browser_services';
import { HostShutdown } from './host_shutdown';
import { InterfaceLoader, resolveAppIconPath, resolveBridgeScriptPath } from './interface_loader';
import { MainWindows } from './main_windows';
import { createSenderCheck } from './sender_check';
import { createTrustedAddressCheck } from './trusted_address';
import { WindowNavigation } from './window_navigation';

interface HostOptions {
  /** The folder of the host's own code. */
  codeFolder: string;
  dataDir: string;
  environmentHints: EnvironmentHints;
  /** Not one that the command line names, as tests do. */
  hasUsualProfile: boolean;
  /**
   * Runs within the daemon's own preparation, after the update watch has had its turn.
   */
  prepareData(): Promise<void>;
}

/** Builds everything that the application consists of, in one turn: after it the desktop is ready. */
export function runHost(platform: Platform, options: HostOptions): void {
  const { app, windows, bridge, sessions, views, desktop } = platform;
  const { dataDir, environmentHints } = options;
  const profileDir = app.getPath('userData');
  const state = new HostState();
  const voiceBizService = new VoiceBizService({ resourcesPath: app.resourcesPath });
  const windowAdapter = new WindowAdapter(app, windows);
  const windowBizService = new WindowBizService(windowAdapter, desktop);
  // The form of the data directory that goes to the window link and the IPC handlers for showing;
  // file work below uses dataDir itself.
  const shownDataDir = presentStatusDataDir(dataDir);
  const perfHistoryStore = new PerfHistoryStore({ dataDir });
  const processSampler = new ProcessSampler({ app, windows });

  const hostFolders = {
    applicationPath: app.applicationPath,
    codeFolder: options.codeFolder,
    workingDirectory: process.cwd(),
    isPackaged: app.isPackaged,
  };
  const userPrefsStorage = new UserPrefsStorage(dataDir);
  const userPrefsBizService = new UserPrefsBizService(userPrefsStorage);

  // Ends both kinds of chat streams of one window. The error is sent along only on demand, as
  // failStreams does when the daemon fails; a page that merely ends its work gets none.
  const endStreams = (binding: WindowBinding, reason: string, emitError = false) => {
    cleanupAllChatStreams(binding, { reason, emitError });
    cleanupAllAssistantChatStreams(binding, { reason, emitError });
  };
  // For a page that goes away while the application stays: its recordings end too. The shutdown
  // takes endStreams instead, because it disposes of the whole voice service separately.
  const endPageWork = (binding: WindowBinding, reason: string) => {
    endStreams(binding, reason);
    voiceBizService.endRecordings(binding.windowId);
  };
  const ownedDaemon = new OwnedDaemon({
    host: state,
    dataDir,
    profileDir,
    // The update watch comes first, so that it has been told of the start before the data is
    // touched.
    async prepareData() {
      updateWatch.beforeDaemonStart();
      await options.prepareData();
    },
    // A function and not a path, because the file to run can change when an update is installed
    // while the host runs.
    resolveExecutable: () => resolveDaemonExecutable(app),
    // The damaged copy is removed only where the update watch has not already replaced the daemon.
    // True from either means that something was changed.
    replaceFailedDaemon: async (reason) =>
      updateWatch.replaceFailedDaemon(judgeFailedDaemon(reason)) || removeDamagedCopy(dataDir),
    failStreams: (binding, reason) => endStreams(binding, reason, true),
    errorOutput: resolveAppEnv(undefined, environmentHints) === 'dev' ? process.stderr : undefined,
    onStarted({ daemonUrl }) {
      updateWatch.onDaemonStarted();
      // No page of the web has any business there.
      views.protectPort(Number(new URL(daemonUrl).port));
      void spaceMenu.refreshApplicationMenuSpaces();
      // The data directory is this application's now, and with it the place where agents look for the browser.
      if (state.isAppQuitting) return;
      // A failure here is logged and goes no further: windows and daemon work without the agents'
      // way in.
      browserServices.control
        .start()
        .catch((error) => console.error('[in-app-browser] Agents cannot reach the browser:', error));
    },
  });
  // The router and isDaemonAtWork have to share this one instance, or the question whether turns
  // are running would be put to an object that hears of none.
  const runningTurns = new RunningTurns();
  const router = new HubEventRouter({ adaptBrowserSessionStatus, adaptHubBrowserRelayEvent }, runningTurns);
  const browserServices = new BrowserServices({
    platform,
    state,
    dataDir,
    presentBrowser: (window) => void navigation.navigateWindowToBrowserRoute(window),
  });
  const windowLink = new WindowLink({
    dataDir: shownDataDir,
    getOrStartOwnedDaemon: () => ownedDaemon.getOrStartOwnedDaemon(),
    router,
    relaySync: new RelayBrokerSync((endpoint) => browserServices.relayBroker.reload(endpoint)),
    // Feeds the update watch: a connection counts as the daemon's answer and an error as its loss.
    // Other states say nothing about either and are passed over.
    onStatus(connectionState) {
      if (connectionState === 'connected') updateWatch.onDaemonAnswered();
      else if (connectionState === 'error') updateWatch.onDaemonLost();
    },
  });
  // The endpoint is read through a function, since there is none before the daemon runs and a
  // restart may bring another.
  const spaceMenu = new SpaceMenuService(windowAdapter, () => ownedDaemon.endpoint);

  const unsavedWork = new UnsavedWork();
  // A new array at each call, so a caller that waits between windows keeps its list even if a
  // binding is added or removed meanwhile.
  const listWindows = () => [...state.windowBindings.values()];

  const isDaemonAtWork = () => runningTurns.isAny(ownedDaemon.endpoint);
  // Looks at the streams that windows hold open, while isDaemonAtWork asks about turns at the
  // daemon. One window with no chat stream and one assistant stream is enough: 0 + 1 > 0.
  const isAnswering = () =>
    listWindows().some(
      ({ activeChatStreams, activeAssistantChatStreams }) =>
        activeChatStreams.size + activeAssistantChatStreams.size > 0,
    );

  // Done before the loader exists and before a window opens. A failure is logged and the start
  // goes on.
  try {
    moveRuntimeRenderers(dataDir, app.browserFolder);
  } catch (error) {
    console.error('[desktop-app] The browser may not be able to show an installed interface:', error);
  }
  // The update watch and the update service both work on this trial, so they have to get the same
  // instance.
  const trial = new UpdateTrial(dataDir);
  const updateWatch = new UpdateWatch({
    trial,
    unsavedWork,
    listWindows,
    readBuild: () => readBundledBuildMeta(app),
    // Asked at each call, because the answer changes when a part is installed or given up. The
    // renderer counts as installed if an active one is found for this build; the daemon does if
    // the file that would run is the installed one.
    usesInstalled: (part) =>
      part === 'renderer'
        ? resolveActiveRuntimeRenderer(dataDir, readBundledBuildMeta(app)) !== undefined
        : findDaemonFile(app) === resolveInstalledDaemon(dataDir),
    reloadWindows: (outdated) => loader.reloadAllWindowsToActiveBundle(outdated),
    isDaemonRunning: () => ownedDaemon.endpoint !== undefined,
    restartDaemon: () => ownedDaemon.restartWithNewExecutable(),
    // The update watch reports to the update service, which is declared below; the callback lets
    // the two be built one after the other.
    onGone: (version, hasFailed) => updates.forgetVersion(version, hasFailed),
  });
  // The loader and the windows made by windowBizService both get their path here, so neither loads
  // an interface without the check that goes before it.
  const resolveActiveIndexPath = () => {
    updateWatch.checkInterface();
    return resolveActiveDistIndexPath(app, dataDir);
  };
  const loader = new InterfaceLoader({
    environment: process.env,
    resolveActiveIndexPath,
    followLoad: (window, load) => updateWatch.followLoad(window, load),
  });
  const updates = new AppUpdateService({
    app,
    windows,
    storage: userPrefsStorage,
    dataDir,
    trial,
    showItemInFolder: (path) => desktop.showItemInFolder(path),
    restartDaemon: () => ownedDaemon.restartWithNewExecutable(),
    // Decides whether an update may end the parts it names. Suppose a user asks for a restart of
    // the daemon alone. With no turn running, endsWork is false and the answer is true at once;
    // with one running, unsavedWork.mayEndWork decides.
    async mayEnd({ application, pages, daemon }, requestedAtMs) {
      const open = listWindows();
      const isAtWork = await isDaemonAtWork();
      // No time of request means that no user asked. Then nothing may be interrupted: no turn, no
      // open stream, and the user has to be away.
      if (requestedAtMs === undefined) return !isAtWork && !isAnswering() && unsavedWork.isUserAway(open);
      // Both cases take the page away from under the user, so writing that goes on after the
      // request stops them before anything else is considered.
      if ((application || pages) && (await unsavedWork.isWriting(open, requestedAtMs))) return false;
      // Running turns count only if the daemon ends too. A reload of the pages during a turn gives
      // false here.
      const endsWork = daemon === true && isAtWork;
      // The widest case comes first: the end of the application closes the pages as well, and
      // breaks off downloads, which a reload is not asked about.
      if (application) return unsavedWork.mayClose(open, endsWork, views.listDownloads());
      if (pages) return unsavedWork.mayReload(open, endsWork);
      return !endsWork || unsavedWork.mayEndWork(open);
    },
    // Goes straight to the shutdown, without the question that endApplication puts. Consent
    // therefore has to come from mayEnd beforehand.
    quit: () => void shutdown.handleAppShutdown(),
    reloadWindows: () => loader.reloadAllWindowsToActiveBundle(windows.getAll()),
  });
  const updateSchedule = new UpdateSchedule({ updates });
  // One check serves navigation, the IPC gate and the permissions of pages, so an address that is
  // added here gains all three. It needs the loader's dev server origins and so comes after the
  // loader.
  const isTrustedAppUrl = createTrustedAddressCheck({
    activeDevServerOrigins: loader.activeDevServerOrigins,
    bundledIndexPath: resolveBundledDistIndexPath(app),
    isRuntimeRendererUrl: (url) => isRuntimeRendererUrl(url, dataDir),
  });
  const navigation = new WindowNavigation({
    isTrustedAppUrl,
    classifyUrlNavigation,
    openExternal: (url) => desktop.openExternal(url),
    endStreams: endPageWork,
  });
  const resolveIconPath = (environment: AppEnvironment) =>
    resolveAppIconPath(environment, process.env, hostFolders);
  const mainWindows = new MainWindows({
    state,
    app,
    windows,
    navigation,
    unsavedWork,
    createConnection: () => windowLink.createConnection(),
    createBrowser: (window) => browserServices.createBrowser(window),
    getClientVersion: () => updates.getClientInfo().version,
    resolveAppEnv: (version) => resolveAppEnv(version, environmentHints),
    resolveIconPath,
    resolveBridgeScriptPath: () => resolveBridgeScriptPath(hostFolders),
    windowTitle: (locale) => nativeTexts(locale).windowTitle,
    loadAppEntry: (window, spaceId) => loader.loadAppEntry(window, spaceId),
    rebuildMenu: (locale) => windowAdapter.buildApplicationMenu(locale),
    refreshMenuSpaces: (locale) => spaceMenu.refreshApplicationMenuSpaces(locale),
    // Passes isDaemonAtWork, so running turns count in the question to the user; the platform's
    // quit request further down leaves them out.
    endApplication: () => void endApplication(isDaemonAtWork),
    endStreams: endPageWork,
    disposeBatcher: (binding) => router.disposeHubIpcBatcher(binding),
  });
  const shutdown = new HostShutdown({
    state,
    endUpdateWatch: () => updateWatch.end(),
    disposeVoice: () => voiceBizService.dispose(),
    disposeBatcher: (binding) => router.disposeHubIpcBatcher(binding),
    endStreams,
    stopOwnedDaemon: () => ownedDaemon.stop(),
    flushLog: flushLogger,
    flushLogSync: flushLoggerSync,
    exit: (code) => app.exit(code),
  });

  // Main and leaf handlers are registered with this same gate, which judges senders by the window
  // state and the address check.
  const gate = createIpcSecurityGate(bridge, createSenderCheck(state, isTrustedAppUrl));
  // Each function takes the binding of the asking window and works on that window's own
  // connection.
  const rpc: DaemonRpc = {
    requireHub: ({ connection }) => connection.ensureConnected(),
    readWithReconnect: ({ connection }, method, argument) =>
      invokeHubReadWithReconnect(connection, method, argument),
    openMainStream: ({ connection }, method, argument, handlers) =>
      connection.openDaemonStream(method, argument).subscribe(handlers),
  };
  const host: IpcHostCapabilities = {
    showOpenDialog: (window, request) => desktop.showOpenDialog(window, request),
    openExternal: (url) => desktop.openExternal(url),
    showItemInFolder: (path) => desktop.showItemInFolder(path),
  };
  // windowBizService was built before the loader and the main windows existed; this hands it what
  // it needs of them, and has to happen before the IPC handlers can call it.
  windowBizService.setDelegate({
    resolveBridgeScriptPath: () => resolveBridgeScriptPath(hostFolders),
    resolveDistIndexPath: resolveActiveIndexPath,
    resolveIconPath,
    getDevServerUrl: () => loader.resolveConfiguredDevServerUrl(),
    registerChildBinding: (window, opener) => mainWindows.registerChildBinding(window, opener),
    unregisterBinding: (pageId) => mainWindows.unregisterBinding(pageId),
  });

  registerMainIpc({ gate, rpc, ownedDaemon, windowBizService });
  registerLeafIpcHandlers({
    gate,
    rpc,
    host,
    desktop,
    ownedDaemon,
    session: sessions.default,
    windowBizService,
    unsavedWork,
    state,
    userPrefsBizService,
    appUpdateService: updates,
    updateSchedule,
    voiceBizService,
    processSampler,
    perfHistoryStore,
    ...browserServices,
    views,
    providerDataDir: dataDir,
    profileDir,
    shownDataDir,
  });

  const comeForward = async (window: WindowPort) => {
    const binding = state.windowBindings.get(window.page.id);
    // A minimised window that no program may restore comes back as a hidden one does. With unsaved work it asks for
    // the user's click.
    const canBeginAnew = window.isMinimized && !window.keepsPageHidden;
    if (canBeginAnew && binding && !(await unsavedWork.isIn(binding))) window.hide();
    // Read again and not taken from above, because the user may have restored the window during
    // the wait for unsavedWork.
    if (window.isMinimized) window.restore();
    window.show();
    window.focus();
    mainWindows.activatePrimaryWindow();
  };

  // A second start brings the live window forward or opens one if there is none. If the
  // application is not ready yet, or its window is just being created, the wish is only noted in
  // pendingFocusOnReady, so that no second window is made.
  app.secondInstance.subscribe(() => {
    if (state.isAppQuitting) return;
    const window = state.livePrimaryWindow;
    if (window) void comeForward(window);
    else if (app.isReady && !state.singleWindowCreation) void mainWindows.ensureSingleDesktopWindow();
    else state.pendingFocusOnReady = true;
  });
  // On macOS the application stays without windows, and the activate handler opens the next one.
  app.allWindowsClosed.subscribe(() => {
    if (process.platform !== 'darwin') app.quit();
  });
  // The decision under way, if there is one. Further requests join it, so the user is not asked
  // twice.
  let leaving: Promise<boolean> | undefined;
  /** Answers whether the application ends, which its user may have to say first. */
  async function endApplication(hasWork = async () => false): Promise<boolean> {
    // The right side is not evaluated while a decision is pending, so the hasWork of a joining
    // caller is not called. Each caller that gets a yes then calls handleAppShutdown.
    leaving ??= hasWork()
      .then((endsWork) => unsavedWork.mayClose(listWindows(), endsWork, views.listDownloads()))
      .finally(() => {
        // Callers await the promise that finally returns, so this is cleared before they go on.
        // After a refusal the next request asks anew.
        leaving = undefined;
      });
    const isAllowed = await leaving;
    if (isAllowed) void shutdown.handleAppShutdown();
    return isAllowed;
  }
  app.quitRequested.subscribe((event) => {
    // The platform's own quit is stopped each time; the process ends through the shutdown, which
    // calls app.exit.
    event.preventDefault();
    void endApplication();
  });
  app.successorArrived.subscribe((refuse, isSameBuild) => {
    // The successor goes on when this application has ended, and nothing may be asked or shown for it.
    if (state.isAppShuttingDown) return;
    // A successor of the same build is turned away at once, unless a decision to quit is pending.
    // Then it joins that decision and is refused only if the answer is no.
    if (isSameBuild && !leaving) refuse();
    // Whoever quits knows what goes on; whoever starts another build may not.
    else void endApplication(isDaemonAtWork).then((isAllowed) => isAllowed || refuse());
  });
  for (const signal of ['SIGTERM', 'SIGINT'] as const) {
    process.on(signal, () => {
      // A signal ends the application without asking about unsaved work. The flag goes up first,
      // so that the handlers and waits that check it open nothing more.
      state.isAppQuitting = true;
      void shutdown.handleAppShutdown();
    });
  }

  /** The page has to listen before there is news. Where it never does, a new version may be what mends it. */
  async function checkForUpdates(): Promise<void> {
    // Runs while the first window is still opening. If no binding is there yet, the check goes
    // ahead at once and without a window.
    const [binding] = listWindows();
    if (binding) await unsavedWork.waitForPage(binding);
    // The flag is read after the wait, during which the user may have quit.
    if (!state.isAppQuitting) await updateSchedule.maybeStartupCheck(binding?.window);
  }

  // The order matters: the log file is set up before the console is captured, and the page
  // listener is in place before the first window, whose output would otherwise be missed.
  async function onAppReady(): Promise<void> {
    const logFile = initFileLogger(join(app.getPath('userData'), 'logs'));
    installConsoleCapture();
    windows.pageCreated.subscribe((page) => captureRendererConsole(page));
    logEvent('info', 'app', 'main process ready', { logFile, version: app.version });
    // Snapshots go to the primary window alone and are dropped while there is none.
    processSampler.observeProcessMetrics((snapshot) => {
      if (state.primaryWindow) pushToPage(state.primaryWindow, pushesBridge.onProcessMetrics, snapshot);
    });
    processSampler.startProcessSampler();
    // The sampler stops before the flush, so that no new sample arrives behind it.
    shutdown.addCleanUp(() => {
      processSampler.stopProcessSampler();
      return perfHistoryStore.flush();
    });
    // The menu's actions are handed over here; later rebuilds pass a locale alone.
    windowAdapter.buildApplicationMenu('zh-CN', {
      onNewWindow: () => void mainWindows.createDesktopWindow({}),
      onOpenSpace: (spaceId) => void mainWindows.createDesktopWindow({ spaceId }),
    });
    // Both sessions get their rules before a page is loaded. The bindings are read at each
    // request, so windows opened later count as well.
    for (const session of [sessions.fromPartition(WINDOW_PARTITION), sessions.default]) {
      registerAudioCapturePermission(session, isTrustedAppUrl);
      authorizeTaskArtifact(session, () => state.windowBindings.values());
    }
    shutdown.addCleanUp(() => browserServices.control.stop());
    decorateDock();
    // Goes before the first window, whose load the loader reports to this watch.
    updateWatch.start();
    // Not awaited at once, so that the update check can begin beside it.
    const opening = mainWindows.ensureSingleDesktopWindow();
    void checkForUpdates();
    await opening;
    if (state.isAppQuitting) return; // Nothing may start behind the back of the shutdown.
    // A long one takes seconds, which the window would have to wait.
    void perfHistoryStore.compactOnStartup();
    void removeLeftovers(dataDir);
    // Subscribed only when the first opening is over, so that an activation during the start does
    // not ask for another window.
    app.activate.subscribe(() => {
      if (state.isAppQuitting) return;
      const window = state.livePrimaryWindow;
      if (window) void comeForward(window);
      else void mainWindows.ensureSingleDesktopWindow();
    });
  }

  function decorateDock(): void {
    if (!app.dock) return;
    try {
      // No version is given, so the setting decides, and without a valid one the folders do: a
      // path such as /apps/sit/host gives "sit" and with it the badge. A "dev" setting brings no
      // badge.
      const environment = resolveAppEnv(undefined, environmentHints);
      if (environment === 'sit') app.dock.setBadge('SIT');
      const icon = resolveAppIconPath(environment, process.env, hostFolders);
      if (icon) app.dock.setIcon(icon);
    } catch {
      // A dock without a badge is no reason to stop.
    }
  }

  if (options.hasUsualProfile) app.introduce(resolveIconPath(resolveAppEnv(undefined, environmentHints)));
  // Comes last, when the handlers above are in place. If the platform is ready already, its event
  // may not come again, so the start is called directly.
  if (app.isReady) void onAppReady();
  else app.ready.subscribe(() => void onAppReady());
}
