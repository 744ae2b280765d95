import { hasScheme } from '../../shared/addresses';
/** The places to which a path in a message may lead: the second counts when there is nothing at the first. */
export interface ResolvedPath {
  primary: string;
  fallback?: string;
}

const withoutDotSlash = (path: string) => path.replace(/^\.\//, '');

/** Joins the paths and follows their dots, never above the top. */
function normalize(...paths: string[]): string {
  const kept: string[] = [];
  for (const segment of paths.join('/').split('/')) {
    if (segment === '..') kept.pop();
    else if (segment !== '' && segment !== '.') kept.push(segment);
  }
  return kept.join('/');
}

/** The project path that a relative path, as files are called, means in a file of the base folder. */
export function resolveResourcePath(path: string, baseDir = ''): ResolvedPath {
  const wanted = path.trim().replaceAll('\\', '/');
  if (wanted === '' || hasScheme(wanted)) return { primary: withoutDotSlash(wanted) };
  if (/^(\/|[a-z]:\/)/i.test(wanted)) return { primary: normalize(wanted) };

  const plain = withoutDotSlash(wanted).replace(/\/+$/, '');
  const base = baseDir
    .trim()
    .replaceAll('\\', '/')
    .replace(/^\/+|\/+$/g, '');
  if (base === '') return { primary: plain };
  const primary = normalize(base, wanted);
  const isExplicit = /^\.{1,2}\//.test(wanted);
  return isExplicit || primary === plain ? { primary } : { primary, fallback: plain };
}

/**
 * The address under which a medium's `src` in a message is looked up. One that begins with a slash stays whole: coding
 * agents name files by their place on this computer, documents from the project's top.
 */
export function toResourceHref(src: string, hasBaseDir: boolean): string {
  if (/^([a-z][a-z0-9+.-]*:\/\/|\/\/|#)/i.test(src)) return src;
  return `file://${hasBaseDir ? src : withoutDotSlash(src)}`;
}
