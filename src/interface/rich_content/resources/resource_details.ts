import { decodeAddress, hasScheme } from '../../../shared/addresses';
import {
  basenameOfPath,
  type MediaKind,
  mediaKindFromMime,
  mediaKindFromPath,
} from '../../resources/media_types';
import {
  PROJECT_SCHEMES,
  parseResourceLocator,
  type ResourceLocator,
  wholePathOf,
} from '../../resources/resource_address';
import type { CachedResource } from '../../resources/resource_blob_cache';
import { type ResolvedPath, resolveResourcePath } from '../../resources/resource_path';
import { showName } from '../../texts/visible_controls';
import type { ProjectResourceScope } from '../project_resource_scope';

interface ResourceAddress {
  href?: string;
  /** How the message calls it. */
  caption?: string;
  alt?: string;
  /** The type as the message names it. */
  mimeType?: string;
}

/** Addresses of things whose bytes the resource cache reads. */
type StoredLocator = Extract<ResourceLocator, { kind: 'project' | 'attachment' | 'task' }>;

export interface ResourceDetails extends ResourceAddress {
  locator: StoredLocator;
  /** The places in the project where it may lie. */
  paths: ResolvedPath;
  /** The message names it by its place on this computer, which may lie outside the project. */
  isWholePath: boolean;
  owner: Omit<ProjectResourceScope, 'baseDir'>;
  /** As written, for captions. */
  rawCaption: string;
  fileName: string;
  displayName: string;
  downloadName: string;
}

const isStored = (locator: ResourceLocator): locator is StoredLocator =>
  ['project', 'attachment', 'task'].includes(locator.kind);

/** Whoever keeps the project's files knows its folder, and takes whole paths into it. */
function locate(href: string, projectId?: string): ResourceLocator {
  const locator = parseResourceLocator(href);
  const path = projectId ? wholePathOf(href) : null;
  if (path === null || locator.kind !== 'rejected') return locator;
  const scheme = PROJECT_SCHEMES.find((name) => name === locator.scheme) ?? 'file';
  return { kind: 'project', scheme, path };
}

function pathsOf(path: string, isWholePath: boolean, baseDir?: string): ResolvedPath {
  // A document may mean its project's top by the slash.
  if (isWholePath) return { primary: path, ...(path.startsWith('/') && { fallback: path.slice(1) }) };
  return baseDir ? resolveResourcePath(path, baseDir) : { primary: path };
}

/** Null for addresses that name nothing stored. */
export function describeResource(
  address: ResourceAddress,
  { baseDir, ...owner }: ProjectResourceScope,
): ResourceDetails | null {
  const { href = '', caption, alt } = address;
  const locator = locate(href, owner.projectId);
  if (!isStored(locator)) return null;
  const isWholePath = locator.kind === 'project' && wholePathOf(href) === locator.path;

  const rawCaption = caption ?? alt ?? href;
  const fileName = showName(basenameOfPath(locator.path));
  const title = rawCaption.trim();
  const isName = title !== '' && title !== href && !hasScheme(title);
  const displayName = isName ? showName(decodeAddress(title)) : fileName;
  const isNamedAttachment = locator.kind === 'attachment' && displayName.includes('.');
  return {
    ...address,
    locator,
    paths:
      locator.kind === 'project' ? pathsOf(locator.path, isWholePath, baseDir) : { primary: locator.path },
    isWholePath,
    owner,
    rawCaption,
    fileName,
    displayName,
    downloadName:
      locator.kind !== 'attachment'
        ? fileName
        : isNamedAttachment
          ? displayName
          : `${locator.attachmentId}.bin`,
  };
}

/** How it shows: by its loaded type, what the message says, or its name. */
export function mediaKindOf(
  { locator, mimeType, displayName }: ResourceDetails,
  resource?: Pick<CachedResource, 'mime' | 'isPlaylist'> | null,
): MediaKind | 'file' {
  if (resource?.isPlaylist) return 'file';
  if (locator.kind === 'project' && locator.scheme !== 'file') return locator.scheme;
  const type = resource?.mime || mimeType;
  const kind = mediaKindFromMime(type);
  if (kind !== 'file') return kind;
  return mediaKindFromPath(locator.kind === 'attachment' ? displayName : locator.path, type);
}
