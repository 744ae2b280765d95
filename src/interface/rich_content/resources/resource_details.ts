import {
  basenameOfPath,
  type MediaKind,
  mediaKindFromMime,
  mediaKindFromPath,
} from '../../resources/media_types';
import { parseResourceLocator, type ResourceLocator } from '../../resources/resource_address';
import type { CachedResource } from '../../resources/resource_blob_cache';
import { type ResolvedPath, resolveResourcePath } from '../../resources/resource_path';
import type { ProjectResourceScope } from '../project_resource_scope';

interface ResourceAddress {
  href?: string;
  /** How the message calls it. */
  caption?: string;
  alt?: string;
  /** What the message says it is. */
  mimeType?: string;
}

/** What has bytes that the resource cache reads. */
type StoredLocator = Extract<ResourceLocator, { kind: 'project' | 'attachment' | 'task' }>;

export interface ResourceDetails extends ResourceAddress {
  locator: StoredLocator;
  /** Where in the project it may lie. */
  paths: ResolvedPath;
  owner: Omit<ProjectResourceScope, 'baseDir'>;
  /** As written, for captions. */
  rawCaption: string;
  fileName: string;
  displayName: string;
  downloadName: string;
}

function decodeAddress(text: string): string {
  try {
    return decodeURI(text);
  } catch {
    return text;
  }
}

const isStored = (locator: ResourceLocator): locator is StoredLocator =>
  ['project', 'attachment', 'task'].includes(locator.kind);

/** Null for addresses that name nothing stored. */
export function describeResource(
  address: ResourceAddress,
  { baseDir, ...owner }: ProjectResourceScope,
): ResourceDetails | null {
  const { href = '', caption, alt } = address;
  const locator = parseResourceLocator(href);
  if (!isStored(locator)) return null;

  const rawCaption = caption ?? alt ?? href;
  const fileName = basenameOfPath(locator.path);
  const title = rawCaption.trim();
  const isName = title !== '' && title !== href && !/^[a-z][a-z\d+.-]*:\/\//i.test(title);
  const displayName = isName ? decodeAddress(title) : fileName;
  const isNamedAttachment = locator.kind === 'attachment' && displayName.includes('.');
  return {
    ...address,
    locator,
    paths:
      locator.kind === 'project' && baseDir
        ? resolveResourcePath(locator.path, baseDir)
        : { primary: locator.path },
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
  resource?: Pick<CachedResource, 'mime'> | null,
): MediaKind | 'file' {
  if (locator.kind === 'project' && locator.scheme !== 'file') return locator.scheme;
  const type = resource?.mime || mimeType;
  const kind = mediaKindFromMime(type);
  if (kind !== 'file') return kind;
  return mediaKindFromPath(locator.kind === 'attachment' ? displayName : locator.path, type);
}
