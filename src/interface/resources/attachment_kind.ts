const IMAGE_NAME = /\.(?:png|jpe?g|webp|gif|svg|bmp|avif)$/i;
const TEXT_NAME = /\.(?:txt|md|markdown|json|csv|tsv|jsx?|tsx?|css|html|xml|ya?ml|log)$/i;

interface Named {
  name: string;
  mimeType: string;
}

export const isImageAttachment = ({ name, mimeType }: Named): boolean =>
  mimeType.startsWith('image/') || IMAGE_NAME.test(name);

export const isTextAttachment = ({ name, mimeType }: Named): boolean =>
  mimeType.startsWith('text/') || TEXT_NAME.test(name);

export function formatAttachmentSize(sizeBytes: number | undefined): string {
  if (sizeBytes === undefined || !Number.isFinite(sizeBytes) || sizeBytes < 0) return '';
  if (sizeBytes < 1024) return `${sizeBytes} B`;
  const kilobytes = sizeBytes / 1024;
  return kilobytes < 1024 ? `${kilobytes.toFixed(1)} KB` : `${(kilobytes / 1024).toFixed(1)} MB`;
}
