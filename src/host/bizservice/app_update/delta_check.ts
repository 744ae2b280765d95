import type { AppUpdateApplyStrategy, AppUpdateCheckResult } from '../../../shared/api/app_update_records';
import { httpGetText } from '../../call/http/http_get';
import type { BuildMeta } from '../../call/install/build_meta';
import { isNewerVersion, parseSemver } from '../../common/semver';
import {
  type ComponentType,
  type DeltaUpdateComponent,
  type DeltaUpdateManifest,
  readDeltaManifest,
} from './delta_manifest';
import type { UpdateSource } from './package_check';
import { isHttpUrl, isSha256Hex } from './update_request';

const DELTA_MANIFEST_TIMEOUT_MS = 10_000;

/** The parts that a client has to replace to become the next version. */
export interface DeltaUpdate {
  version: string;
  components: DeltaUpdateComponent[];
  restartRequired: boolean;
  applyStrategy: AppUpdateApplyStrategy;
}

interface DeltaFinding {
  result: AppUpdateCheckResult;
  /** Absent when there is nothing to replace, or only the whole application. */
  delta?: DeltaUpdate;
}

interface DeltaSource extends UpdateSource {
  build: BuildMeta;
  /** The digest of what is installed; empty when there is none. */
  readLocalDigest(type: ComponentType): Promise<string>;
}

/** Asks for the parts that changed. Answers nothing when the server can't tell, so that a caller asks otherwise. */
export async function checkForDelta(source: DeltaSource): Promise<DeltaFinding | undefined> {
  const manifestUrl = `${source.baseUrl}/client/latest-delta.json`;
  if (!parseSemver(source.client.version)) return undefined;
  try {
    const { status, text } = await httpGetText(manifestUrl, {
      idleLimitMs: DELTA_MANIFEST_TIMEOUT_MS,
      signal: AbortSignal.timeout(DELTA_MANIFEST_TIMEOUT_MS),
    });
    if (status < 200 || status > 299) return undefined;
    return await judgeManifest(
      readDeltaManifest(JSON.parse(text), source.client.platform),
      manifestUrl,
      source,
    );
  } catch {
    return undefined;
  }
}

async function judgeManifest(
  manifest: DeltaUpdateManifest,
  manifestUrl: string,
  { channel, client, build, readLocalDigest }: DeltaSource,
): Promise<DeltaFinding | undefined> {
  const result: AppUpdateCheckResult = {
    status: 'up-to-date',
    currentVersion: client.version,
    remoteVersion: manifest.version,
    channel,
    manifestUrl,
    publishedAt: manifest.releaseDate ?? null,
    notes: null,
    artifact: null,
    errorCode: null,
    errorMessage: null,
    restartRequired: false,
    applyStrategy: 'hot_reload',
  };
  if (!isNewerVersion(manifest.version, client.version)) return { result };

  result.channel = manifest.channel ?? channel;
  if (!fitsBuild(manifest, build)) {
    const { fullPackage } = manifest;
    if (!isHttpUrl(fullPackage.url) || !isSha256Hex(fullPackage.sha256)) return undefined;
    return {
      result: {
        ...result,
        status: 'available',
        artifact: fullPackage,
        mode: 'blockmap',
        restartRequired: true,
        applyStrategy: 'full_restart',
      },
    };
  }

  const components = await chooseComponents(manifest, readLocalDigest);
  if (components.length === 0) return { result };
  const isNeeded = (type: ComponentType) => components.some((component) => component.type === type);
  const { version, restartRequired } = manifest;
  const applyStrategy =
    manifest.applyStrategy ??
    (restartRequired ? 'full_restart' : components[0]?.type === 'daemon' ? 'daemon_reload' : 'hot_reload');
  const deltaSize = components.reduce((sum, { size }) => sum + size, 0);
  return {
    result: {
      ...result,
      status: 'available',
      artifact: {
        url: manifestUrl,
        sha256: (manifest.client ?? manifest.daemon)?.sha256 ?? '',
        size: deltaSize,
      },
      mode: 'delta',
      deltaSize,
      deltaComponents: { renderer: isNeeded('renderer'), asar: isNeeded('asar'), daemon: isNeeded('daemon') },
      restartRequired,
      applyStrategy,
    },
    delta: { version, components, restartRequired, applyStrategy },
  };
}

/** Parts fit only the host for which they were made. */
function fitsBuild({ runtimeVersion, mainProcessHash }: DeltaUpdateManifest, build: BuildMeta): boolean {
  const own = parseSemver(build.electronBaseVersion);
  const theirs = parseSemver(runtimeVersion ?? build.electronBaseVersion);
  const ownHash = build.mainProcessHash.toLowerCase();
  return (
    own !== undefined &&
    own.major === theirs?.major &&
    (ownHash === '' || mainProcessHash === '' || ownHash === mainProcessHash)
  );
}

async function chooseComponents(
  { client, daemon }: DeltaUpdateManifest,
  readLocalDigest: DeltaSource['readLocalDigest'],
): Promise<DeltaUpdateComponent[]> {
  const differs = async (component: DeltaUpdateComponent) =>
    component.sha256.toLowerCase() !== (await readLocalDigest(component.type)).toLowerCase();
  const needed: DeltaUpdateComponent[] = [];
  if (client && (await differs(client))) needed.push(client);
  if (daemon && (await differs(daemon))) needed.push(daemon);
  // The version moved on, and the client's version is that of its interface.
  return needed.length === 0 && client ? [client] : needed;
}
