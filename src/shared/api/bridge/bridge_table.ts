/*
 * Joins the tables of the single areas into one flat table and derives from it the type of the
 * object that windows call. A member added to an area's table therefore appears in the interface
 * without a change here, while a new area needs its import and its spread. Names have to be unique
 * across the areas, because a later spread silently replaces an earlier member of the same name.
 */
import { appUpdateBridge } from './app_update.bridge';
import { assistantBridge } from './assistant.bridge';
import { browserBridge } from './browser.bridge';
import { browserRelayBridge } from './browser_relay.bridge';
import { capabilitiesBridge } from './capabilities.bridge';
import { chatQueueBridge } from './chat_queue.bridge';
import { connectionBridge } from './connection.bridge';
import { cutloomBridge } from './cutloom.bridge';
import { extensionBridge } from './extension.bridge';
import { fileBridge } from './file.bridge';
import { identityBridge } from './identity.bridge';
import { mainBridge } from './main.bridge';
import { mobileBridge } from './mobile.bridge';
import { modelBridge } from './model.bridge';
import { perfBridge } from './perf.bridge';
import { projectBridge } from './project.bridge';
import { providerBridge } from './provider.bridge';
import { pushesBridge } from './pushes.bridge';
import { sessionBridge } from './session.bridge';
import type { MembersOf } from './table_entry';
import { taskBridge } from './task.bridge';
import { teamBridge } from './team.bridge';
import { triggerBridge } from './trigger.bridge';
import { userPrefsBridge } from './user_prefs.bridge';
import { vaultBridge } from './vault.bridge';
import { voiceBridge } from './voice.bridge';
import { windowBridge } from './window.bridge';
import { workspaceBridge } from './workspace.bridge';

/** Every member of the bridge that sends or listens on a channel; `browserRelay` is a sub-object. */
export const bridgeTable = {
  ...appUpdateBridge,
  ...assistantBridge,
  ...browserBridge,
  ...capabilitiesBridge,
  ...chatQueueBridge,
  ...connectionBridge,
  ...cutloomBridge,
  ...extensionBridge,
  ...fileBridge,
  ...identityBridge,
  ...mainBridge,
  ...mobileBridge,
  ...modelBridge,
  ...perfBridge,
  ...projectBridge,
  ...providerBridge,
  ...pushesBridge,
  ...sessionBridge,
  ...taskBridge,
  ...teamBridge,
  ...triggerBridge,
  ...userPrefsBridge,
  ...vaultBridge,
  ...voiceBridge,
  ...windowBridge,
  ...workspaceBridge,
};

/**
 * Stays out of the flat table, where general names such as `getStatus` and `getConfig` would stand
 * beside those of all other areas.
 */
export const browserRelayTable = browserRelayBridge;

/**
 * These aren't the words of Node's `process.platform`, which says `darwin` and `win32`; a value
 * from there has to be translated first.
 */
export type DesktopPlatform = 'macos' | 'windows' | 'linux';

/** The bridge object of each window, `window.reraviziVesktop`. */
export interface ReraviziVesktop extends MembersOf<typeof bridgeTable> {
  /**
   * The type admits no `false`, so code that may run without the bridge has to test whether the
   * object exists at all.
   */
  isDesktop: true;
  platform: DesktopPlatform;
  /**
   * The same derivation as for the flat members, one level down: `browserRelay.getStatus`, not
   * `getStatus`.
   */
  browserRelay: MembersOf<typeof browserRelayTable>;
  /**
   * Declared by hand rather than derived from a table, and it returns the path itself, not a
   * promise of it.
   */
  getPathForFile(file: object): string;
}
