/// <reference path="./jpeg_codec.d.ts" />

import { clearPhotoData, UPRIGHT } from '../attachments/photo_data';

/** Models look at no more of a picture than that, whatever they are given. */
const LONGEST_SIDE = 2000;
const QUALITY = 85;
const CHANNELS = 3;
const WHITE = 255;
/** A file of a few bytes may claim to need all memory. */
const MOST_PIXELS = 100_000_000;
/** Where a PNG says how wide it is; its height follows. */
const WIDTH_PLACE = 16;
/** A picture that is so many times as high as wide would be too narrow to be read, were it only made smaller. */
const HIGHEST = 4;
/** What a piece repeats of the one before it, and the line between them, in parts of its width. */
const REPEATED = 1 / 6;
const LINE = 1 / 50;
const GREY = 128;

interface Pixels {
  width: number;
  height: number;
  /** Red, green and blue of each. */
  data: Uint8Array;
}

const isJpeg = (bytes: Uint8Array): boolean => bytes[0] === 0xff && bytes[1] === 0xd8;

function requireSize({ width, height }: Omit<Pixels, 'data'>): void {
  if (width * height > MOST_PIXELS) throw new Error('The picture is too large.');
}

async function loadCodec() {
  const [{ default: load }, { default: address }] = await Promise.all([
    import('@cornerstonejs/codec-libjpeg-turbo-8bit/wasmjs'),
    import('@cornerstonejs/codec-libjpeg-turbo-8bit/wasm?url&inline'),
  ]);
  return load({ wasmBinary: Buffer.from(address.slice(address.indexOf(',') + 1), 'base64') });
}

async function decodeJpeg(bytes: Uint8Array): Promise<Pixels> {
  const decoder = new (await loadCodec()).JPEGDecoder();
  decoder.getEncodedBuffer(bytes.length).set(bytes);
  try {
    decoder.readHeader();
    requireSize(decoder.getFrameInfo());
    decoder.decode();
  } catch {
    // The other library is slow, and also takes what is cut off or has the colours of printers.
    return (await import('jpeg-js')).decode(bytes, { useTArray: true, formatAsRGBA: false });
  }
  const { width, height, componentCount } = decoder.getFrameInfo();
  const data = decoder.getDecodedBuffer();
  if (componentCount === CHANNELS) return { width, height, data };
  const colours = new Uint8Array(width * height * CHANNELS);
  for (let at = 0; at < colours.length; at += 1) colours[at] = data[Math.floor(at / CHANNELS)] ?? 0;
  return { width, height, data: colours };
}

/** On white paper. */
async function decodePng(bytes: Buffer): Promise<Pixels> {
  requireSize({ width: bytes.readUInt32BE(WIDTH_PLACE), height: bytes.readUInt32BE(WIDTH_PLACE + 4) });
  const { width, height, data: drawn } = (await import('pngjs')).PNG.sync.read(bytes);
  const data = new Uint8Array(width * height * CHANNELS);
  for (let from = 0, to = 0; from < drawn.length; from += 4, to += CHANNELS) {
    const opacity = (drawn[from + 3] ?? 0) / WHITE;
    const paper = WHITE * (1 - opacity);
    for (let channel = 0; channel < CHANNELS; channel += 1)
      data[to + channel] = (drawn[from + channel] ?? 0) * opacity + paper;
  }
  return { width, height, data };
}

/** Has the side up that the camera's data name. */
function turnUpright(pixels: Pixels, turn: number): Pixels {
  if (turn === UPRIGHT) return pixels;
  const { width, height, data } = pixels;
  const isAcross = turn > 4;
  const isFromRight = [2, 3, 7, 8].includes(turn);
  const isFromBelow = [3, 4, 6, 7].includes(turn);
  const turned = new Uint8Array(data.length);
  let from = 0;
  for (let y = 0; y < height; y += 1) {
    const row = isFromBelow ? height - 1 - y : y;
    for (let x = 0; x < width; x += 1) {
      const column = isFromRight ? width - 1 - x : x;
      let to = (isAcross ? column * height + row : row * width + column) * CHANNELS;
      for (const end = to + CHANNELS; to < end; to += 1) {
        turned[to] = data[from] ?? 0;
        from += 1;
      }
    }
  }
  return { width: isAcross ? height : width, height: isAcross ? width : height, data: turned };
}

async function decode(bytes: Uint8Array): Promise<Pixels> {
  const { picture, turn } = clearPhotoData(Buffer.from(bytes));
  return turnUpright(await (isJpeg(picture) ? decodeJpeg(picture) : decodePng(picture)), turn);
}

/** Cameras keep fewer colours than shades, with which a screen's small letters would blur. */
async function encode(
  { width, height, data }: Pixels,
  { isPhoto }: { isPhoto: boolean },
): Promise<Uint8Array> {
  const encoder = new (await loadCodec()).JPEGEncoder();
  const frame = { width, height, bitsPerSample: 8, componentCount: CHANNELS, isSigned: false };
  encoder.getDecodedBuffer(frame).set(data);
  encoder.setQuality(QUALITY);
  encoder.setProgressive(false);
  encoder.setSubSampling(isPhoto ? 2 : 0);
  encoder.encode();
  return encoder.getEncodedBuffer();
}

/** Each pixel is the mean of those that it stands for. */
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
          red += data[at] ?? 0;
          green += data[at + 1] ?? 0;
          blue += data[at + 2] ?? 0;
        }
      }
      const count = (bottom - top) * (right - left);
      scaled.set([red / count, green / count, blue / count], (y * newWidth + x) * CHANNELS);
    }
  }
  return { width: newWidth, height: newHeight, data: scaled };
}

interface Arrangement {
  /** How many pieces stand side by side. */
  count: number;
  /** How many times smaller they are. */
  factor: number;
}

const heightOfPiece = ({ width, height }: Pixels, count: number): number =>
  Math.ceil((height + (count - 1) * width * REPEATED) / count);

/** Has the pixels of a picture as large as there is room. */
function arrange(pixels: Pixels): Arrangement {
  const { width, height } = pixels;
  const inPieces = (count: number): Arrangement => {
    const wholeWidth = width * (count + (count - 1) * LINE);
    return {
      count,
      factor: Math.max(1, wholeWidth / LONGEST_SIDE, heightOfPiece(pixels, count) / LONGEST_SIDE),
    };
  };
  let best = inPieces(1);
  if (best.factor === 1 || height < width * HIGHEST) return best;
  for (let next = inPieces(2); next.factor < best.factor; next = inPieces(next.count + 1)) best = next;
  return best;
}

/** The pieces of a high picture from left to right, each with the end of the one before it. */
function standSideBySide(pixels: Pixels, count: number): Pixels {
  if (count === 1) return pixels;
  const { width, height, data } = pixels;
  const pieceHeight = heightOfPiece(pixels, count);
  const step = Math.ceil(pieceHeight - width * REPEATED);
  const distance = Math.floor(width * (1 + LINE));
  const wholeWidth = distance * (count - 1) + width;
  const joined = new Uint8Array(wholeWidth * pieceHeight * CHANNELS).fill(GREY);
  for (let piece = 0; piece < count; piece += 1) {
    for (let y = 0; y < pieceHeight && piece * step + y < height; y += 1) {
      const from = (piece * step + y) * width * CHANNELS;
      joined.set(
        data.subarray(from, from + width * CHANNELS),
        (y * wholeWidth + piece * distance) * CHANNELS,
      );
    }
  }
  return { width: wholeWidth, height: pieceHeight, data: joined };
}

/** A photo or a screenshot as a JPEG of a size that services take; null when that wouldn't be smaller. */
export async function scalePicture(bytes: Uint8Array): Promise<Uint8Array | null> {
  const pixels = await decode(bytes);
  const { count, factor } = arrange(pixels);
  const made = await encode(standSideBySide(scaleDown(pixels, factor), count), { isPhoto: false });
  return factor > 1 || count > 1 || made.length < bytes.length ? made : null;
}

/** A photo as an upright JPEG of the same size. */
export const turnPicture = async (bytes: Uint8Array): Promise<Uint8Array> =>
  encode(await decode(bytes), { isPhoto: true });
