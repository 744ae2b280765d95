interface Round {
  /** The step takes its word of the block at `firstWord + wordStep * step`. */
  firstWord: number;
  wordStep: number;
  /** The bits by which every four steps rotate in turn. */
  rotations: readonly number[];
  mix(b: number, c: number, d: number): number;
}

const ROUNDS: readonly Round[] = [
  { firstWord: 0, wordStep: 1, rotations: [7, 12, 17, 22], mix: (b, c, d) => (b & c) | (~b & d) },
  { firstWord: 1, wordStep: 5, rotations: [5, 9, 14, 20], mix: (b, c, d) => (b & d) | (c & ~d) },
  { firstWord: 5, wordStep: 3, rotations: [4, 11, 16, 23], mix: (b, c, d) => b ^ c ^ d },
  { firstWord: 0, wordStep: 7, rotations: [6, 10, 15, 21], mix: (b, c, d) => c ^ (b | ~d) },
];

/** The text's bytes, a one bit, zeros up to whole blocks of 64 bytes, and the length in bits at the end. */
function padToBlocks(text: string): DataView {
  const bytes = new TextEncoder().encode(text);
  const padded = new Uint8Array(Math.ceil((bytes.length + 9) / 64) * 64);
  padded.set(bytes);
  padded[bytes.length] = 0x80;
  const view = new DataView(padded.buffer);
  view.setBigUint64(padded.length - 8, BigInt(bytes.length) * 8n, true);
  return view;
}

/** The MD5 digest (RFC 1321) of the text in UTF-8. It makes ids; it protects nothing. */
export function md5Hex(text: string): string {
  const view = padToBlocks(text);
  let state: [number, number, number, number] = [0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476];

  for (let block = 0; block < view.byteLength; block += 64) {
    let [a, b, c, d] = state;
    for (const [index, { firstWord, wordStep, rotations, mix }] of ROUNDS.entries()) {
      for (let step = 0; step < 16; step += 1) {
        const word = view.getUint32(block + 4 * ((firstWord + wordStep * step) % 16), true);
        const sine = Math.floor(Math.abs(Math.sin(16 * index + step + 1)) * 2 ** 32);
        const sum = (a + mix(b, c, d) + sine + word) | 0;
        const bits = rotations[step % 4] ?? 0;
        [a, b, c, d] = [d, (b + ((sum << bits) | (sum >>> (32 - bits)))) | 0, b, c];
      }
    }
    state = [(state[0] + a) | 0, (state[1] + b) | 0, (state[2] + c) | 0, (state[3] + d) | 0];
  }

  const digest = new DataView(new ArrayBuffer(16));
  for (const [index, word] of state.entries()) digest.setInt32(4 * index, word, true);
  return Array.from({ length: 16 }, (_, index) => digest.getUint8(index).toString(16).padStart(2, '0')).join(
    '',
  );
}
