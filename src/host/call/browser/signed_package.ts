import { createHash, createPublicKey, createVerify } from 'node:crypto';

const MAGIC = 'Cr24';
const FORMAT_VERSION = 3;
const HEADER_START = 12;
const SIGNED_TEXT_START = 'CRX3 SignedData\0';

/** Numbers of the header's fields. */
const RSA_PROOF = 2;
const ELLIPTIC_CURVE_PROOF = 3;
const SIGNED_HEADER = 10_000;
const PROOF_KEY = 1;
const PROOF_SIGNATURE = 2;

/** The first half of the key's digest, in letters from a to p. */
export function chromeExtensionIdFromKey(publicKey: Uint8Array): string {
  const digest = createHash('sha256').update(publicKey).digest('hex').slice(0, 32);
  return digest.replace(/./g, (digit) => String.fromCharCode(97 + Number.parseInt(digit, 16)));
}

/** The header is a protocol buffer with nothing but bytes in its fields. */
function* readFields(message: Buffer): Generator<[number: number, content: Buffer]> {
  let at = 0;
  function readNumber(): number {
    let value = 0;
    for (let scale = 1; ; scale *= 128) {
      const byte = message.readUInt8(at);
      at += 1;
      value += (byte % 128) * scale;
      if (byte < 128) return value;
    }
  }
  while (at < message.length) {
    const tag = readNumber();
    const end = readNumber() + at;
    if (tag % 8 !== 2 || end > message.length) throw new RangeError('The header can’t be read.');
    yield [Math.floor(tag / 8), message.subarray(at, end)];
    at = end;
  }
}

/**
 * The archive within a packed extension, if the key has signed it that gives the extension its id. Only what follows
 * the header is signed: an archive within the header may be anybody's.
 */
export function openSignedPackage(bytes: Uint8Array, extensionId: string): Uint8Array | undefined {
  const packed = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    if (packed.toString('latin1', 0, 4) !== MAGIC || packed.readUInt32LE(4) !== FORMAT_VERSION)
      return undefined;
    const headerEnd = HEADER_START + packed.readUInt32LE(8);
    const archive = packed.subarray(headerEnd);
    const fields = [...readFields(packed.subarray(HEADER_START, headerEnd))];
    const signedHeader = new Map(fields).get(SIGNED_HEADER) ?? Buffer.alloc(0);
    const signedLength = Buffer.alloc(4);
    signedLength.writeUInt32LE(signedHeader.length);
    const isSigned = fields
      .filter(([number]) => number === RSA_PROOF || number === ELLIPTIC_CURVE_PROOF)
      .map(([, proof]) => new Map(readFields(proof)))
      .some((proof) => {
        const key = proof.get(PROOF_KEY);
        const signature = proof.get(PROOF_SIGNATURE);
        if (!key || !signature || chromeExtensionIdFromKey(key) !== extensionId) return false;
        const verifier = createVerify('sha256').update(SIGNED_TEXT_START).update(signedLength);
        return verifier
          .update(signedHeader)
          .update(archive)
          .verify(createPublicKey({ key, format: 'der', type: 'spki' }), signature);
      });
    return isSigned ? archive : undefined;
  } catch {
    return undefined; // Cut off, or no such format at all.
  }
}
