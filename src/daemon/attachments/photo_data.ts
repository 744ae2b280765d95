import { crc32 } from 'node:zlib';

/** Which side of a photo is up, as cameras count it: this one where it stands upright, else 2 to 8. */
export const UPRIGHT = 1;

const HEADER = 'Exif\0\0';
const TURN_TAG = 0x0112;
const ENTRY_BYTES = 12;

/** Data that say nothing but the turn. */
const tellTurn = (turn: number): Buffer =>
  Buffer.from([0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1, 0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, turn, 0, 0, 0, 0, 0, 0]);

function readTurn(data: Buffer): number {
  const isLittle = data.toString('latin1', 0, 2) === 'II';
  const readShort = (place: number) => (isLittle ? data.readUInt16LE(place) : data.readUInt16BE(place));
  try {
    const list = isLittle ? data.readUInt32LE(4) : data.readUInt32BE(4);
    for (let index = 0; index < readShort(list); index += 1) {
      const entry = list + 2 + index * ENTRY_BYTES;
      const turn = readShort(entry) === TURN_TAG ? readShort(entry + 8) : 0;
      if (turn >= UPRIGHT && turn <= 8) return turn;
    }
  } catch {
    // It is cut off.
  }
  return UPRIGHT;
}

/** Leaves nothing of a camera's data but the turn, and answers it. */
function keepTurn(content: Buffer): number {
  const data = content.subarray(content.toString('latin1', 0, HEADER.length) === HEADER ? HEADER.length : 0);
  const turn = readTurn(data);
  data.fill(0);
  tellTurn(turn).copy(data);
  return turn;
}

interface ClearedPhoto {
  picture: Buffer;
  turn: number;
}

/** The next marker of a JPEG file, with a length behind it or at the end of the picture. */
function findMarker(bytes: Buffer, start: number): number {
  for (let place = bytes.indexOf(0xff, start); place !== -1; place = bytes.indexOf(0xff, place + 1)) {
    const code = bytes[place + 1] ?? 0;
    if (code > 1 && code < 0xff && (code < 0xd0 || code > 0xd8)) return place;
  }
  return -1;
}

function clearJpeg(bytes: Buffer): ClearedPhoto {
  let turn = UPRIGHT;
  let place = findMarker(bytes, 2);
  while (place !== -1 && place + 4 <= bytes.length) {
    const code = bytes[place + 1] ?? 0;
    // Behind the picture some phones keep others, or a film, with data of their own.
    if (code === 0xd9) return { picture: bytes.subarray(0, place + 2), turn };
    const end = place + 2 + bytes.readUInt16BE(place + 2);
    const content = bytes.subarray(place + 4, end);
    const name = content.toString('latin1', 0, 11);
    const isForPrograms = (code >= 0xe0 && code <= 0xef) || code === 0xfe;
    if (name.startsWith(HEADER)) turn = keepTurn(content);
    else if (isForPrograms && !/^(JFIF|ICC_PROFILE|Adobe[^_])/.test(name)) content.fill(0);
    place = findMarker(bytes, end);
  }
  return { picture: bytes, turn };
}

function clearPng(bytes: Buffer): ClearedPhoto {
  let turn = UPRIGHT;
  for (let place = 8; place + 12 <= bytes.length; ) {
    const end = place + 8 + bytes.readUInt32BE(place);
    const type = bytes.toString('latin1', place + 4, place + 8);
    const content = bytes.subarray(place + 8, end);
    const isText = ['tEXt', 'zTXt', 'iTXt'].includes(type);
    if (type === 'eXIf') turn = keepTurn(content);
    if (isText) {
      content.fill(0);
      // A kind that no program knows.
      bytes.write('noTe', place + 4);
    }
    if ((isText || type === 'eXIf') && end + 4 <= bytes.length)
      bytes.writeUInt32BE(crc32(bytes.subarray(place + 4, end)), end);
    place = end + 4;
    // Programs that cut pictures down have left the old ones behind the new end.
    if (type === 'IEND') return { picture: bytes.subarray(0, place), turn };
  }
  return { picture: bytes, turn };
}

function clearWebp(bytes: Buffer): ClearedPhoto {
  let turn = UPRIGHT;
  for (let place = 12; place + 8 <= bytes.length; ) {
    const type = bytes.toString('latin1', place, place + 4);
    const length = bytes.readUInt32LE(place + 4);
    const content = bytes.subarray(place + 8, place + 8 + length);
    if (type === 'EXIF') turn = keepTurn(content);
    else if (type === 'XMP ') content.fill(0);
    place += 8 + length + (length % 2);
  }
  return { picture: bytes, turn };
}

/**
 * Takes out of a photo's file, in place, what it says beside the picture: several parts may tell where it was taken. Only
 * the turn stays, and what the colours need.
 */
export function clearPhotoData(bytes: Buffer): ClearedPhoto {
  const beginning = bytes.toString('latin1', 0, 12);
  if (beginning.startsWith('\xff\xd8')) return clearJpeg(bytes);
  if (beginning.startsWith('\x89PNG')) return clearPng(bytes);
  if (/^RIFF.{4}WEBP/s.test(beginning)) return clearWebp(bytes);
  return { picture: bytes, turn: UPRIGHT };
}
