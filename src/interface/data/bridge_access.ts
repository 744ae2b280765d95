import { type DesktopBridge, getPage } from './page';

export interface BridgeCall {
  method: string;
  durationMs: number;
  ok: boolean;
}

type CallListener = (call: BridgeCall) => void;

/** Calls that wait for the user, the web or a model, run long or only start something: their duration says nothing. */
const UNTIMED_BRIDGE_METHODS: ReadonlySet<string> = new Set([
  'log',
  'getWindowConfig',
  'setWindowLocale',
  'getApplicationMenu',
  'useMenuItem',
  'answerLeavingQuestion',
  'minimizeWindow',
  'maximizeWindow',
  'closeWindow',
  'writeClipboardText',
  'openExternal',
  'openPath',
  'chooseProjectDirectory',
  'chooseAndUploadAttachments',
  'chooseAttachments',
  'getPathForFile',
  'openFilePreview',
  'getDaemonStatus',
  'retryConnection',
  'restartDaemon',
  'migrateLegacySettings',
  'startChat',
  'stopChat',
  'steerChat',
  'startAssistantChat',
  'stopAssistantChat',
  'steerAssistantChat',
  'sendTeamMessage',
  'continueTask',
  'runTool',
  'compactSession',
  'runSessionStorageGc',
  'uploadAttachments',
  'uploadClipboardImages',
  'uploadAttachmentBytes',
  'installSkill',
  'applySkillUpdate',
  'installToolModule',
  'installExtensionBundle',
  'startMcpServer',
  'stopMcpServer',
  'testProviderConnection',
  'startDeviceLogin',
  'startGoogleIdentityLogin',
  'logoutGoogleIdentity',
  'checkAppUpdate',
  'downloadAppUpdate',
  'installAppUpdate',
  'applyAppUpdate',
  'sendInAppBrowserInput',
  'openInAppBrowserView',
  'openInAppBrowserTab',
  'newInAppBrowserTab',
  'reopenInAppBrowserTabWithProxy',
  'navigateInAppBrowserTab',
  'installInAppBrowserExtensionLocal',
  'installInAppBrowserExtensionWebStore',
  'requestMicrophonePermission',
  'getVoiceModelStatus',
  'getSpeechEngineStatus',
  'downloadVoiceModel',
  'sendVoiceChunk',
  'invokePluginRendererTool',
  'triggerTeamReflection',
  'distillTeamKnowledge',
  'getProviderQuota',
  'searchSkills',
  'checkSkillUpdate',
  'previewExtensionBundle',
]);

const callListeners = new Set<CallListener>();
const answerListeners = new Set<(method: string) => void>();
const instrumentedBridges = new WeakMap<DesktopBridge, DesktopBridge>();

export function subscribeBridgeCalls(listener: CallListener): () => void {
  callListeners.add(listener);
  return () => {
    callListeners.delete(listener);
  };
}

/** The listener hears the name of each request that was carried out. */
export function onBridgeAnswer(listener: (method: string) => void): () => void {
  answerListeners.add(listener);
  return () => answerListeners.delete(listener);
}

function tellingAnswers(method: string, member: (...values: unknown[]) => unknown) {
  const tell = () => {
    for (const listener of answerListeners) listener(method);
  };
  return (...values: unknown[]): unknown => {
    const answer = member(...values);
    if (answer instanceof Promise) answer.then(tell, () => {});
    return answer;
  };
}

function reportTiming(method: string, startedAt: number, ok: boolean): void {
  if (callListeners.size === 0) return;
  const durationMs = performance.now() - startedAt;
  for (const listener of callListeners) {
    try {
      listener({ method, durationMs, ok });
    } catch {
      // A broken listener must not spoil the call that it watches.
    }
  }
}

function timed(bridge: DesktopBridge, method: string, member: (...values: never[]) => unknown) {
  const untimed = method.startsWith('on') || UNTIMED_BRIDGE_METHODS.has(method);
  return (...values: unknown[]): unknown => {
    if (untimed || callListeners.size === 0) return Reflect.apply(member, bridge, values);
    const startedAt = performance.now();
    let result: unknown;
    try {
      result = Reflect.apply(member, bridge, values);
    } catch (error) {
      reportTiming(method, startedAt, false);
      throw error;
    }
    if (!(result instanceof Promise)) return result;
    return result.then(
      (answer) => {
        reportTiming(method, startedAt, true);
        return answer;
      },
      (error) => {
        reportTiming(method, startedAt, false);
        throw error;
      },
    );
  };
}

/** A copy of the bridge whose members can be timed; always the same one for the same bridge. */
export function instrumentBridge(bridge: DesktopBridge): DesktopBridge {
  const known = instrumentedBridges.get(bridge);
  if (known) return known;
  const instrumented: DesktopBridge = { ...bridge };
  for (const [name, member] of Object.entries(bridge)) {
    if (typeof member !== 'function') continue;
    Object.assign(instrumented, { [name]: tellingAnswers(name, timed(bridge, name, member)) });
  }
  const { listProviders, upsertProvider } = instrumented;
  if (listProviders) instrumented.getProviderDetails ??= listProviders;
  if (upsertProvider) instrumented.upsertCustomProvider ??= upsertProvider;
  instrumentedBridges.set(bridge, instrumented);
  return instrumented;
}

function findBridge(): DesktopBridge | undefined {
  const page = getPage();
  return [page?.__desktopBridgeOverride, page?.reraviziVesktop].find(
    (candidate) => typeof candidate === 'object' && candidate !== null && candidate.isDesktop,
  );
}

/** Ask at every call: the override may come and go while the page lives. */
export function getBridge(): DesktopBridge | null {
  const bridge = findBridge();
  return bridge ? instrumentBridge(bridge) : null;
}

export function isDesktopBridgeAvailable(): boolean {
  return findBridge() !== undefined;
}

/** The system around the page; none without a desktop. */
export function getDesktopPlatform(): DesktopBridge['platform'] {
  return findBridge()?.platform;
}

/** A warning in the host's log; a log that cannot be written is nobody's failure. */
export function logBridgeWarning(scope: string, message: string, details: Record<string, unknown>): void {
  getBridge()
    ?.log?.('warn', scope, message, details)
    .catch(() => {});
}

/** A copy of a record that a screen goes on editing, as it is at this moment. */
export function plainSnapshot<Value>(value: Value): Value {
  return structuredClone(value);
}
