import { isAbsolute, normalize, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isRecord } from '../../../shared/api/json_record';
import { isInside } from '../../common/contained_path';
import { trimmedText } from './request_checks';

function absolutePath(path: string): string | null {
  return path !== '' && !path.includes('\0') && isAbsolute(path) ? normalize(path) : null;
}

function pathOfFileUrl(url: string): string {
  try {
    return fileURLToPath(url.replace(/[?#]/g, encodeURIComponent)); // In a file's address they belong to a name.
  } catch {
    return url.slice('file://'.length); // A bare percent sign in a name is no valid address.
  }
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
