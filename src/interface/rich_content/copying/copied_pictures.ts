/** The formats that every program shows that pastes pictures. */
const USUAL_PICTURE = /^image\/(?:png|jpeg|gif)\b/;
/** A drawing shows its lines in any size, a pasted picture only in its own. */
const DRAWING_SCALE = 2;

const LETTERS_AT_ONCE = 10_000;

const isWebAddress = (address: string) => /^https?:/i.test(address);

/** At once, since a copy can't wait; only for addresses of what the page itself holds. */
function readNow(address: string): string | undefined {
  const request = new XMLHttpRequest();
  request.open('GET', address, false);
  // Bytes come as letters, because an answer at once can be nothing else.
  request.overrideMimeType('text/plain; charset=x-user-defined');
  request.send();
  const type = request.getResponseHeader('content-type') ?? '';
  if (!USUAL_PICTURE.test(type)) return undefined;
  const { responseText } = request;
  let bytes = '';
  for (let start = 0; start < responseText.length; start += LETTERS_AT_ONCE) {
    const letters = [...responseText.slice(start, start + LETTERS_AT_ONCE)];
    bytes += String.fromCharCode(...letters.map((letter) => letter.charCodeAt(0) & 0xff));
  }
  return `data:${type};base64,${btoa(bytes)}`;
}

function drawNow(image: HTMLImageElement): string {
  const scale = image.src.startsWith('data:image/svg') ? DRAWING_SCALE : 1;
  const canvas = document.createElement('canvas');
  canvas.width = image.naturalWidth * scale;
  canvas.height = image.naturalHeight * scale;
  canvas.getContext('2d')?.drawImage(image, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL();
}

/**
 * The address under which another program finds the picture: that in the web, else the picture itself. Nothing for one
 * that isn't there.
 */
export function portableSource(image: HTMLImageElement): string | undefined {
  const { src, complete, naturalWidth } = image;
  if (isWebAddress(src)) return src;
  if (!complete || naturalWidth === 0) return undefined;
  try {
    return (src.startsWith('blob:') && readNow(src)) || drawNow(image);
  } catch {
    return undefined; // It holds what the browser lets no page read.
  }
}
