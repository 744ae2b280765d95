import { decodePercent } from '../../../shared/addresses';
import type { RendererTarget } from '../../../shared/api/window_records';
import { parseResourceLocator } from '../../resources/resource_address';
import { resolveResourcePath, toResourceHref } from '../../resources/resource_path';
import { type EntityRef, parseEntityHref } from '../entities/entity_ref';
import { compact } from '../entities/preview_target';
import type { ProjectResourceScope } from '../project_resource_scope';
import { isImageHref } from './image_href';

export interface MarkdownLinkFields {
  href: string;
  title: string;
  text: string;
}

interface GoalAddress {
  goalId: string;
  /** The project group that has the goal, where the address names it. */
  scopeId?: string;
}

export type LinkTarget =
  | { kind: 'skill'; skillId: string }
  | { kind: 'entity'; ref: EntityRef }
  | ({ kind: 'goal'; label: string } & GoalAddress)
  | { kind: 'image' | 'resource'; href: string }
  | { kind: 'web'; label: string; host: string; hasOwnText: boolean }
  /** Without an address that may be opened, only its text stays. */
  | { kind: 'mail' | 'anchor' | 'text' };

export function parseGoalAddress(href: string): GoalAddress | null {
  const path = /^goal:\/\/([^?#]*)/i.exec(href)?.[1] ?? '';
  const segments = path.split('/').filter(Boolean).map(decodePercent);
  const goalId = segments.at(-1);
  if (!goalId) return null;
  return { goalId, ...(segments.length > 1 && { scopeId: segments[0] }) };
}

/** The target that the preview host is asked to show for a goal. */
export function goalPreviewTarget(href: string, { goalId, scopeId }: GoalAddress): RendererTarget {
  const scope = scopeId ? { scopeId, teamId: scopeId, projectId: scopeId } : {};
  return { uri: href.trim(), entityType: 'goal', entityId: goalId, ...scope };
}

/** The target for any other address: a path leads on from the folder of the text around it. */
export function linkedPreviewTarget(
  href: string,
  { projectId, spaceId, baseDir }: ProjectResourceScope,
): RendererTarget {
  // Documents mean their project's top by a slash.
  const isRooted = /^\/(?!\/)/.test(href);
  const address = toResourceHref(isRooted ? href.slice(1) : href, Boolean(baseDir));
  const locator = parseResourceLocator(address);
  const scope = compact({ projectId, spaceId });
  if (locator.kind !== 'project') return { uri: href, ...scope };
  const isRelative = address !== href && !isRooted;
  const path = isRelative ? resolveResourcePath(locator.path, baseDir).primary : locator.path;
  return { path, ...scope };
}

const shorten = (text: string, limit: number, kept: number) =>
  text.length > limit ? `${text.slice(0, kept)}…` : text;

/** A web address in few words: its host, and where on it the page lies. */
function describeAddress(href: string, host: string): string {
  if (!host) return shorten(href, 32, 28);
  const segments = new URL(href).pathname.split('/').filter(Boolean);
  const [first = ''] = segments;
  const last = shorten(decodePercent(segments.at(-1) ?? ''), 12, 8);
  return [host, ...(segments.length > 1 ? [decodePercent(first)] : []), ...(last ? [last] : [])].join('/');
}

/** What a web address goes on with from a place in these few words; all of it where that can't be told. */
export function restOfAddress(href: string, words: string, start: number): string {
  const lastPart = words.lastIndexOf('/') + 1;
  for (const address of [href, decodePercent(href)]) {
    const path = address.replace(/[?#].*/s, '');
    const isInLast = start >= lastPart;
    const part = isInLast ? words.slice(lastPart).replace(/…$/, '') : words.slice(0, lastPart);
    const place = isInLast ? path.lastIndexOf(part) : path.indexOf(part, path.indexOf('/'));
    if (place >= 0) return address.slice(place + start - (isInLast ? lastPart : 0));
  }
  return href;
}

/** The target of a message's link, judged by its address alone. */
export function describeLinkTarget({
  href,
  title: writtenTitle,
  text: writtenText,
}: MarkdownLinkFields): LinkTarget {
  if (href.trim() === '') return { kind: 'text' };
  if (href.startsWith('tessarin-skill://')) {
    return { kind: 'skill', skillId: decodePercent(href.slice('tessarin-skill://'.length)).trim() };
  }
  const ref = parseEntityHref(href);
  if (ref) return { kind: 'entity', ref };

  const isMail = /^mailto:/i.test(href);
  const address = isMail ? href : toResourceHref(href, false);
  const [text, title] = [writtenText.trim(), writtenTitle.trim()];
  const hasOwnText = text !== '' && text !== href.trim() && text !== address.trim();
  const goal = parseGoalAddress(href);
  if (goal) {
    const label = (hasOwnText && text) || (title !== href && title) || goal.goalId;
    return { kind: 'goal', label, ...goal };
  }
  if (!hasOwnText && isImageHref(address)) return { kind: 'image', href: address };
  if (parseResourceLocator(address).kind === 'http') {
    const host = URL.canParse(href) ? new URL(href).host.replace(/^www\./, '') : '';
    const label = (title !== href && title) || (hasOwnText && text) || describeAddress(href, host);
    return { kind: 'web', label, host, hasOwnText };
  }
  if (isMail) return { kind: 'mail' };
  return href.startsWith('#') ? { kind: 'anchor' } : { kind: 'resource', href: address };
}
