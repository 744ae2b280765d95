import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { findProjectFile, type ProjectFolders } from '../projects/project_files';

const SCRIPT = /<script\b([^>]*?)\ssrc="([^":]+)"([^>]*)><\/script>/gi;
const STYLE_SHEET = /<link\b[^>]*?\srel="stylesheet"[^>]*?\shref="([^":]+)"[^>]*>/gi;

/**
 * A page with its own scripts and style sheets written into it, since whoever shows it lets it load nothing. It names
 * them by paths from its own folder.
 */
export async function inlineParts(file: string, folders: ProjectFolders): Promise<string> {
  const page = await readFile(file, 'utf8');
  const parts = new Map<string, string>();
  for (const [, path = ''] of [
    ...page.matchAll(STYLE_SHEET),
    ...[...page.matchAll(SCRIPT)].map(([tag, , path]) => [tag, path]),
  ]) {
    parts.set(path, await readFile(await findProjectFile(folders, join(dirname(file), path)), 'utf8'));
  }
  return page
    .replace(STYLE_SHEET, (_, path: string) => `<style>${parts.get(path)}</style>`)
    .replace(SCRIPT, (_, before: string, path: string, after: string) => {
      const script = parts.get(path)?.replace(/<\/(?=script)/gi, '<\\/');
      return `<script${before}${after}>${script}</script>`;
    });
}
