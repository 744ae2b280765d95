import { join } from 'node:path';
import { resolveInstalledDaemon } from '../../call/daemon_proc/daemon_path_resolver';
import type { BuildMeta } from '../../call/install/build_meta';
import { writeDaemonMeta } from '../../call/install/daemon_meta';
import { extractRendererTarGz } from '../../call/install/renderer_archive';
import { resolveRuntimeRendererRoot, writeActiveRuntimeRenderer } from '../../call/install/runtime_renderer';
import type { TrialPart, UpdateTrial } from '../../call/install/update_trial';
import { replaceByCopy } from '../../common/replace_file';
import type { DeltaUpdate } from './delta_check';
import type { ComponentType } from './delta_manifest';

/** An update whose parts all lie in the folder and have been checked. */
export interface StagedDelta {
  delta: DeltaUpdate;
  folder: string;
  /** Once it has begun. */
  preparation?: Promise<void>;
}

export const resolveApplicationArchive = (dataDir: string): string => join(dataDir, 'runtime', 'app.asar');

/** Does all that takes time: afterwards the parts only have to take their places. What runs is left alone. */
export async function prepareDelta(
  { delta, folder }: StagedDelta,
  dataDir: string,
  build: BuildMeta,
  trial: UpdateTrial,
): Promise<void> {
  const { version } = delta;
  const record = { version, baseAppVersion: build.appVersion, installedAt: new Date().toISOString() };
  const find = (wanted: ComponentType) => {
    const component = delta.components.find(({ type }) => type === wanted);
    return component && { file: join(folder, component.name), sha256: component.sha256.toLowerCase() };
  };
  const renderer = find('renderer');
  const daemon = find('daemon');
  const archive = find('asar');

  const { nextDir } = trial;
  const parts: TrialPart[] = [];
  trial.clearNext();
  if (renderer) {
    const dir = join(resolveRuntimeRendererRoot(dataDir), version);
    extractRendererTarGz(renderer.file, dir);
    const { mainProcessHash } = build;
    writeActiveRuntimeRenderer(nextDir, { ...record, mainProcessHash, rendererSha256: renderer.sha256, dir });
    parts.push('renderer');
  }
  if (daemon) {
    await replaceByCopy(daemon.file, resolveInstalledDaemon(nextDir), { mode: 0o755 });
    writeDaemonMeta(nextDir, { ...record, sha256: daemon.sha256 });
    parts.push('daemon');
  }
  // Nothing runs from it; it only tells what is installed.
  if (archive) await replaceByCopy(archive.file, resolveApplicationArchive(dataDir));
  trial.keepNext(version, build, parts);
}
