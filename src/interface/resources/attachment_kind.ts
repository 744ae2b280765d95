/**
 * Sorts attachments into images and texts by MIME type or, failing that, by the ending of the
 * name, whatever its case.
 */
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
