/** Models look at no more of a picture than that, whatever they are given. */
const LONGEST_SIDE = 2000;
const QUALITY = 85;
const CHANNELS = 4;
const WHITE = 255;
/** A file of a few bytes may claim to need all memory. The other library has the same limit. */
const MOST_PIXELS = 100_000_000;
/** Where a PNG says how wide it is; its height follows. */
const WIDTH_PLACE = 16;

interface Pixels {
  width: number;
  height: number;
  /** Red, green, blue and opacity of each. */
  data: Uint8Array;
}

const isJpeg = (bytes: Uint8Array): boolean => bytes[0] === 0xff && bytes[1] === 0xd8;

async function decode(bytes: Uint8Array): Promise<Pixels> {
  if (isJpeg(bytes)) return (await import('jpeg-js')).decode(bytes, { useTArray: true });
  const png = Buffer.from(bytes);
  const pixels = png.readUInt32BE(WIDTH_PLACE) * png.readUInt32BE(WIDTH_PLACE + 4);
  if (pixels > MOST_PIXELS) throw new Error('The picture is too large.');
  return (await import('pngjs')).PNG.sync.read(png);
}

/** Each pixel is the mean of those that it stands for, on white paper. */
function scaleDown({ width, height, data }: Pixels, factor: number): Pixels {
  const newWidth = Math.max(1, Math.floor(width / factor));
  const newHeight = Math.max(1, Math.floor(height / factor));
  const scaled = new Uint8Array(newWidth * newHeight * CHANNELS);
  for (let y = 0; y < newHeight; y += 1) {
    const top = Math.floor((y * height) / newHeight);
    const bottom = Math.max(top + 1, Math.floor(((y + 1) * height) / newHeight));
    for (let x = 0; x < newWidth; x += 1) {
      const left = Math.floor((x * width) / newWidth);
      const right = Math.max(left + 1, Math.floor(((x + 1) * width) / newWidth));
      let red = 0;
      let green = 0;
      let blue = 0;
      for (let row = top; row < bottom; row += 1) {
        for (
          let at = (row * width + left) * CHANNELS;
          at < (row * width + right) * CHANNELS;
          at += CHANNELS
        ) {
          const opacity = (data[at + 3] ?? 0) / WHITE;
          const paper = WHITE * (1 - opacity);
          red += (data[at] ?? 0) * opacity + paper;
          green += (data[at + 1] ?? 0) * opacity + paper;
          blue += (data[at + 2] ?? 0) * opacity + paper;
        }
      }
      const count = (bottom - top) * (right - left);
      scaled.set([red / count, green / count, blue / count, WHITE], (y * newWidth + x) * CHANNELS);
    }
  }
  return { width: newWidth, height: newHeight, data: scaled };
}

/** A photo or a screenshot as a JPEG of a size that services take; null when that wouldn't be smaller. */
export async function scalePicture(bytes: Uint8Array): Promise<Uint8Array | null> {
  const { encode } = await import('jpeg-js');
  const pixels = await decode(bytes);
  const factor = Math.max(1, pixels.width / LONGEST_SIDE, pixels.height / LONGEST_SIDE);
  // What else the file says comes along, such as which side is up.
  const { data } = encode({ ...pixels, ...scaleDown(pixels, factor) }, QUALITY);
  return factor > 1 || data.length < bytes.length ? data : null;
}
