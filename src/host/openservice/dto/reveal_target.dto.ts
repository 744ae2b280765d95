import { isAbsolute, normalize, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isRecord } from '../../../shared/api/json_record';
import { isInside } from '../../common/contained_path';
import { trimmedText } from './request_checks';

function absolutePath(path: string): string | null {
  return path !== '' && !path.includes('\0') && isAbsolute(path) ? normalize(path) : null;
}

/** In a file's address "?" and "#" belong to a name, as does a percent sign that stands for nothing else. */
function pathOfFileUrl(url: string): string {
  for (const ofNames of [/[?#]/g, /[%?#]/g]) {
    try {
      return fileURLToPath(url.replace(ofNames, encodeURIComponent));
    } catch {
      // The next way to read it, if there is one.
    }
  }
  return '';
}

/** The absolute path that a page wants shown, or null when the request names none. */
export function resolveRevealTarget(target: unknown): string | null {
  if (typeof target === 'string') {
    const text = target.trim();
    return absolutePath(text.startsWith('file://') ? pathOfFileUrl(text) : text);
  }
  if (!isRecord(target)) return null;
  const root = absolutePath(trimmedText(target, 'rootPath'));
  if (root === null) return null;
  const way = trimmedText(target, 'relativePath')
    .replaceAll('\\', '/')
    .replace(/^\/+|\/+$/g, '');
  if (way === '') return root;
  if (way.split('/').some((segment) => segment === '' || segment === '.' || segment === '..')) return null;
  const path = resolve(root, way);
  return isInside(path, root) && !path.includes('\0') ? path : null;
}
