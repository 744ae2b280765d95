/**
 * Cuts a byte stream into packets, whatever the sizes of the chunks in which it arrives.
 * `readPackets` asks `take` for a head and then for the content, and `take` reads on until the
 * chunks it holds are enough.
 */
interface ViewPacket {
  kind: number;
  content: Uint8Array<ArrayBuffer>;
}

const LENGTH_BYTES = 4;

/** The packets of a picture's stream, as `browser_view.ts` describes them; ends with it. */
export async function* readPackets(stream: ReadableStream<Uint8Array>): AsyncGenerator<ViewPacket> {
  const reader = stream.getReader();
  let chunks: Uint8Array[] = [];
  let size = 0;

  /** Answers the next bytes, or nothing when the stream ends before. */
  async function take(length: number): Promise<Uint8Array<ArrayBuffer> | undefined> {
    while (size < length) {
      const { done, value } = await reader.read();
      if (done) return undefined;
      chunks.push(value);
      size += value.length;
    }
    const taken = new Uint8Array(length);
    let offset = 0;
    while (offset < length) {
      const [chunk = new Uint8Array(), ...rest] = chunks;
      const part = chunk.subarray(0, length - offset);
      taken.set(part, offset);
      offset += part.length;
      // What is left of a chunk stays first in line: 5 bytes taken of 8 leave 3 for the next call.
      chunks = part.length < chunk.length ? [chunk.subarray(part.length), ...rest] : rest;
    }
    size -= length;
    return taken;
  }

  try {
    for (;;) {
      const head = await take(LENGTH_BYTES + 1);
      if (!head) return;
      // The length is big-endian and counts the kind byte, too: 0 0 0 6 announces 5 bytes of
      // content.
      const length = new DataView(head.buffer).getUint32(0) - 1;
      const content = await take(length);
      if (!content) return;
      yield { kind: head[LENGTH_BYTES] ?? 0, content };
    }
  } finally {
    // This also runs when the consumer leaves its loop early, so that the stream doesn't go on
    // unread.
    await reader.cancel().catch(() => {});
  }
}
