/** A piece of what stands in the composer. */
export type DraftPart =
  | { type: 'text'; text: string }
  | {
      type: 'image' | 'file';
      attachmentId: string;
      name: string;
      mimeType: string;
      sizeBytes?: number;
      previewUrl?: string;
    };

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
  projectId?: string | null;
  sessionId?: string | null;
}

/** Makes the image an attachment of the draft; null when its bytes cannot be had. */
export type MakeImageDraftPart = (
  resource: ResourceQuote,
  context: QuoteContext,
) => Promise<DraftPart | null>;

/** The path within its project; empty for an address of another kind. */
export function relativeResourcePath(path?: string | null): string {
  const trimmed = path?.trim() ?? '';
  return /^[a-z][a-z0-9+.-]*:\/\//i.test(trimmed) ? '' : trimmed.replace(/^\.\//, '');
}

/** What a quoted resource adds to the draft. */
export async function resourceToDraftParts(
  resource: ResourceQuote,
  context: QuoteContext,
  makeImageDraftPart: MakeImageDraftPart,
): Promise<DraftPart[]> {
  const path = relativeResourcePath(resource.path);
  const mention: DraftPart = { type: 'text', text: `@${path || resource.name.trim() || 'resource'} ` };
  const image = resource.kind === 'image' ? await makeImageDraftPart(resource, context) : null;
  if (!image) return [mention];
  return path ? [image, mention] : [image];
}
