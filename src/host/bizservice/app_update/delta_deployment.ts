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
}

export const resolveApplicationArchive = (dataDir: string): string => join(dataDir, 'runtime', 'app.asar');

/** Installs the parts. Windows and the daemon use them from their next start on. */
export async function deployStagedDelta(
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

  const dir = join(resolveRuntimeRendererRoot(dataDir), version);
  if (renderer) extractRendererTarGz(renderer.file, dir);
  const parts: TrialPart[] = [];
  if (renderer) parts.push('renderer');
  if (daemon) parts.push('daemon');
  trial.begin(version, build, parts);
  try {
    if (archive) await replaceByCopy(archive.file, resolveApplicationArchive(dataDir));
    if (daemon) {
      // A copy without its record counts as a leftover, so both come at once.
      const writeRecord = () => writeDaemonMeta(dataDir, { ...record, sha256: daemon.sha256 });
      await replaceByCopy(daemon.file, resolveInstalledDaemon(dataDir), {
        mode: 0o755,
        onReplaced: writeRecord,
      });
    }
    if (renderer) {
      const { mainProcessHash } = build;
      writeActiveRuntimeRenderer(dataDir, {
        ...record,
        mainProcessHash,
        rendererSha256: renderer.sha256,
        dir,
      });
    }
    trial.complete();
  } catch (error) {
    trial.giveUp('unused');
    throw error;
  }
}
