import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { RendererSpec } from '../../../shared/api/capability_records';
import keptPlace from '../../../shared/kept_place.js?raw';
import { replaceFile } from '../../state/replace_file';
import { renderersOf } from '../extension_manifest';
import { coreManifest } from '../shipped_packages';
import textRenderer from './text_renderer.html?raw';

const files: Readonly<Record<string, string>> = {
  'renderers/text/index.html': textRenderer.replace('/* kept_place */', () =>
    keptPlace.replaceAll('export function', 'function'),
  ),
};

/** The core's renderers, as far as they need no page or have one here. */
export const coreRenderers: readonly RendererSpec[] = renderersOf(coreManifest).filter(
  ({ surface, entry = '' }) => surface === 'native-webview' || entry in files,
);

/** Lays the files of the core into its folder, from where they are served like those of other extensions. */
export function writeCoreFiles(folder: string): void {
  for (const [path, text] of Object.entries(files)) {
    const file = join(folder, path);
    if (!existsSync(file) || readFileSync(file, 'utf8') !== text) replaceFile(file, text);
  }
}
