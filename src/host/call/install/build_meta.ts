import { join } from 'node:path';
import type { AppPort } from '../../../platform/app_port';
import { pickClientVersion } from '../../common/client_version';
import { readJsonRecord, textMember } from '../../common/json_file';

/** The paths and versions by which the application's files are found. */
export type InstalledApp = Pick<
  AppPort,
  'applicationPath' | 'resourcesPath' | 'isPackaged' | 'version' | 'runtimeVersion'
>;

/** The record that the build leaves beside its output. */
export interface BuildMeta {
  appVersion: string;
  electronBaseVersion: string;
  /** Empty when the build didn't record it. */
  mainProcessHash: string;
  rendererHash: string;
}

/** The folder of the build's output inside the application. */
export const buildOutputFolder = (app: Pick<AppPort, 'applicationPath'>): string =>
  join(app.applicationPath, 'dist');

export function readBundledBuildMeta(app: InstalledApp): BuildMeta {
  const record = readJsonRecord(join(buildOutputFolder(app), 'build-meta.json'));
  const appVersion = record ? textMember(record, 'appVersion') : '';
  if (record && appVersion) {
    return {
      appVersion,
      electronBaseVersion: textMember(record, 'electronBaseVersion') || app.runtimeVersion,
      mainProcessHash: textMember(record, 'mainProcessHash'),
      rendererHash: textMember(record, 'rendererHash'),
    };
  }
  return {
    appVersion: pickClientVersion(readNearbyPackageVersion(app), app.version, app.runtimeVersion).version,
    electronBaseVersion: app.runtimeVersion,
    mainProcessHash: '',
    rendererHash: '',
  };
}

export function readNearbyPackageVersion(app: Pick<AppPort, 'applicationPath'>): string | undefined {
  const manifest = readJsonRecord(join(app.applicationPath, 'package.json'));
  return (manifest && textMember(manifest, 'version')) || undefined;
}
