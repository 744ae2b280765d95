const IMAGE_MIME_BY_EXTENSION: ReadonlyMap<string, string> = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.gif', 'image/gif'],
  ['.webp', 'image/webp'],
  ['.svg', 'image/svg+xml'],
  ['.avif', 'image/avif'],
  ['.bmp', 'image/bmp'],
  ['.ico', 'image/x-icon'],
]);

/** The declared type of an image where there is one, else what its file's name tells. */
export function imageMimeTypeFor(fileName: string, declaredType?: string | null): string {
  const declared = declaredType?.trim().toLowerCase() ?? '';
  if (declared.startsWith('image/')) return declared;
  const [extension = ''] = /\.[^.]*$/.exec(fileName) ?? [];
  return IMAGE_MIME_BY_EXTENSION.get(extension.toLowerCase()) ?? 'image/png';
}

/** Stands in for an agent or member without a picture. */
export const DEFAULT_AVATAR_DATA_URL = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><circle cx="32" cy="32" r="32" fill="#636a80"/>' +
    '<g fill="#e5e7eb"><circle cx="32" cy="25" r="11"/><path d="M13 55C13 43 21 37 32 37S51 43 51 55Z"/></g></svg>',
)}`;

/** An address for the bytes, or nothing where the page can give none. */
export function createObjectUrlSafe(blob: Blob): string | undefined {
  try {
    return URL.createObjectURL(blob);
  } catch {
    return undefined;
  }
}
