export interface AppUpdateClientInfo {
  /** The version in use: that of an installed interface, else the application's. */
  version: string;
  versionSource: 'package.json' | 'application';
  platform: string;
  arch: string;
  /** Names the package for this machine: platform and architecture. */
  packageKey: string;
}
