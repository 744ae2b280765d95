import type { AppUpdateApplyStrategy, AppUpdateCheckResult } from '../../../shared/api/app_update_records';
import { isRecord, type JsonRecord, recordOf, textOf } from '../../../shared/api/json_record';
import { parseSemver } from '../../common/semver';

/** A part of the client that can be replaced by itself. */
export type ComponentType = 'renderer' | 'asar' | 'daemon';

export interface DeltaUpdateComponent {
  type: ComponentType;
  /** The file's name, still to be checked. */
  name: string;
  url: string;
  sha256: string;
  /** 0 when the length isn't told. */
  size: number;
}

export interface DeltaUpdateManifest {
  version: string;
  channel: string | undefined;
  releaseDate: string | undefined;
  /** The runtime of the host for which the update was built; absent means any. */
  runtimeVersion: string | undefined;
  /** Empty when the update fits every host. */
  mainProcessHash: string;
  /** The interface, alone or within the application's archive. */
  client: DeltaUpdateComponent | undefined;
  daemon: DeltaUpdateComponent | undefined;
  restartRequired: boolean;
  applyStrategy: AppUpdateApplyStrategy | undefined;
  /** The whole application, for a client that the parts don't fit. */
  fullPackage: NonNullable<AppUpdateCheckResult['artifact']>;
}

const strategies: readonly unknown[] = [
  'hot_reload',
  'daemon_reload',
  'full_restart',
] satisfies AppUpdateApplyStrategy[];
const isStrategy = (value: unknown): value is AppUpdateApplyStrategy => strategies.includes(value);

function optionalText(record: JsonRecord, name: string): string | undefined {
  const value = record[name] ?? undefined;
  if (value !== undefined && typeof value !== 'string') throw new Error(`${name} is no text.`);
  return value;
}

const sizeOf = (value: unknown): number => (typeof value === 'number' && value > 0 ? value : 0);

function readComponent(components: JsonRecord, type: ComponentType): DeltaUpdateComponent | undefined {
  const component = components[type];
  if (!component) return undefined;
  if (!isRecord(component) || typeof component.sha256 !== 'string') throw new Error(`${type} has no digest.`);
  const { sha256 } = component;
  return {
    type,
    name: textOf(component, 'name'),
    url: textOf(component, 'url'),
    sha256,
    size: sizeOf(component.size),
  };
}

/** Fails when the value is nothing that a client could update itself by. */
export function readDeltaManifest(value: unknown, platform: string): DeltaUpdateManifest {
  if (!isRecord(value) || typeof value.version !== 'string' || !parseSemver(value.version))
    throw new Error('The manifest has no version.');
  const components = recordOf(value.components);
  const fullPackage = recordOf(value.fullPackage);
  return {
    version: value.version.trim(),
    channel: textOf(value, 'channel') || undefined,
    releaseDate: textOf(value, 'releaseDate') || undefined,
    runtimeVersion: optionalText(value, 'electronBaseVersion'),
    mainProcessHash: optionalText(value, 'mainProcessHash')?.trim().toLowerCase() ?? '',
    client: readComponent(components, 'renderer') ?? readComponent(components, 'asar'),
    daemon: readComponent(components, 'daemon'),
    restartRequired: value.restartRequired === true,
    applyStrategy: isStrategy(value.applyStrategy) ? value.applyStrategy : undefined,
    fullPackage: {
      // No other system can open a disk image.
      url: textOf(fullPackage, 'zipUrl') || (platform === 'darwin' ? textOf(fullPackage, 'dmgUrl') : ''),
      sha256: textOf(fullPackage, 'sha256'),
      size: sizeOf(fullPackage.size),
    },
  };
}
