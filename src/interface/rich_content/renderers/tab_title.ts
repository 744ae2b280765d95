/*
 * Derives the words on a tab from what the target offers, falling from its own title to its
 * address and then to the renderer's name; an empty string at one step passes on to the next.
 */
import { decodePercent } from '../../../shared/addresses';
import type { RendererTarget } from '../../../shared/api/window_records';
import type { CatalogRenderer } from '../../stores/renderer_catalog';

const lastSegment = (path: string) => path.split('/').findLast((segment) => segment !== '') ?? '';

export function titleOfAddress(address: string): string {
  // Backslashes count as separators too: `docs\a.html?x#y` loses its query and gives `a.html`.
  if (!/^https?:/i.test(address)) return lastSegment(address.replace(/[?#].*$/s, '').replaceAll('\\', '/'));
  if (!URL.canParse(address)) return address;
  const { hostname, pathname } = new URL(address);
  return [hostname, decodePercent(lastSegment(pathname))].filter(Boolean).join('/');
}

export function nameOfRenderer({ titleZh, title, id }: CatalogRenderer, locale: string): string {
  const names = locale === 'en-US' ? [title, titleZh] : [titleZh, title];
  // A blank name counts as none, so the other language comes before the id.
  return names.map((name) => name?.trim()).find(Boolean) ?? id;
}

/** The title of a tab: the target's own, else one from its place, else the name of what shows it. */
export function titleOfTarget(target: RendererTarget, renderer: CatalogRenderer, locale: string): string {
  return (
    target.title?.trim() ||
    titleOfAddress((target.path ?? target.uri ?? '').trim()) ||
    nameOfRenderer(renderer, locale)
  );
}
