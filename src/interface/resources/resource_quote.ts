import { hasScheme } from '../../shared/addresses';
/** Something shown in a message that the user wants to mention in the composer. */
export interface ResourceQuote {
  kind: 'image' | 'video' | 'audio' | 'file';
  name: string;
  /** Within the project. */
  path?: string;
  mimeType?: string;
  attachmentId?: string;
  blob?: Blob;
  blobUrl?: string;
  loadBlob?(): Promise<{ blob: Blob; mimeType: string } | null | undefined>;
}

export interface QuoteContext {
  /** Whose conversation takes the quote. */
  projectId?: string | null;
  /** The project of the quoted file, if it is another one. */
  fileProjectId?: string;
  sessionId?: string | null;
}

/** The path within its project; empty for an address of another kind. Its name may begin with a line break. */
function relativeResourcePath(path?: string | null): string {
  // Without it, what follows would pass for words of the user.
  if (path && /^[\r\n]/.test(path)) return `./${path}`;
  const trimmed = path?.trim() ?? '';
  return hasScheme(trimmed) ? '' : trimmed.replace(/^\.\//, '');
}

/**
 * The parts that a quoted resource adds to the draft. `makeImagePart` makes the image an attachment, or answers null
 * when its bytes cannot be had.
 */
export async function resourceToDraftParts<ImagePart>(
  resource: ResourceQuote,
  context: QuoteContext,
  makeImagePart: (resource: ResourceQuote, context: QuoteContext) => Promise<ImagePart | null>,
): Promise<(ImagePart | { type: 'text'; text: string })[]> {
  const path = relativeResourcePath(resource.path);
  const mention = { type: 'text' as const, text: `@${path || resource.name.trim() || 'resource'} ` };
  const image = resource.kind === 'image' ? await makeImagePart(resource, context) : null;
  if (!image) return [mention];
  return path ? [image, mention] : [image];
}
