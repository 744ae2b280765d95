/** How byte arrays become text; the host and the page each have their own fast way. */
export interface Base64 {
  encode(bytes: Uint8Array): string;
  decode(text: string): Uint8Array;
}

/** A value as one line of JSON, beside the byte arrays that are too large for it. */
interface PackedValue {
  text: string;
  parts: Uint8Array[];
}

export interface ValueCodec {
  pack(value: unknown): PackedValue;
  unpack(text: string, parts: Uint8Array[]): unknown;
}

/**
 * Carries plain data by copy: records, lists, texts, numbers, booleans, null, and what JSON alone would lose
 * (byte arrays, dates, errors, big integers, numbers that are no number, undefined in lists).
 *
 * The page runs this function from its source text, so it may use nothing from outside itself.
 */
export function createValueCodec(base64: Base64, inlineLimit: number): ValueCodec {
  type Path = (string | number)[];
  /** A place in the plain value, what belongs there, and its data. */
  type Special = [path: Path, kind: string, data: unknown];

  const deepest = 1000;
  const typedArrays: Record<string, (bytes: ArrayBuffer) => unknown> = {
    ArrayBuffer: (buffer) => buffer,
    Int8Array: (buffer) => new Int8Array(buffer),
    Uint8ClampedArray: (buffer) => new Uint8ClampedArray(buffer),
    Int16Array: (buffer) => new Int16Array(buffer),
    Uint16Array: (buffer) => new Uint16Array(buffer),
    Int32Array: (buffer) => new Int32Array(buffer),
    Uint32Array: (buffer) => new Uint32Array(buffer),
    Float32Array: (buffer) => new Float32Array(buffer),
    Float64Array: (buffer) => new Float64Array(buffer),
    BigInt64Array: (buffer) => new BigInt64Array(buffer),
    BigUint64Array: (buffer) => new BigUint64Array(buffer),
    DataView: (buffer) => new DataView(buffer),
  };

  function bytesOf(value: object): Uint8Array | undefined {
    if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
    return Object.prototype.toString.call(value) === '[object ArrayBuffer]'
      ? new Uint8Array(value as ArrayBuffer)
      : undefined;
  }

  function pack(value: unknown): PackedValue {
    const specials: Special[] = [];
    const parts: Uint8Array[] = [];

    /**
     * Answers the value itself where JSON carries it, else a copy in which null holds the place of each
     * special.
     */
    function plain(item: unknown, path: Path): unknown {
      switch (typeof item) {
        case 'string':
        case 'boolean':
          return item;
        case 'number':
          if (Number.isFinite(item)) return item;
          specials.push([path.slice(), 'number', String(item)]);
          return null;
        case 'undefined':
          specials.push([path.slice(), 'undefined', 0]);
          return null;
        case 'bigint':
          specials.push([path.slice(), 'bigint', String(item)]);
          return null;
        case 'object':
          return item === null ? null : plainObject(item, path);
        default:
          throw new TypeError(`A ${typeof item} cannot be sent between page and host.`);
      }
    }

    function plainObject(item: object, path: Path): unknown {
      if (path.length > deepest)
        throw new TypeError('A value that is nested too deeply or contains itself cannot be sent.');
      if (Array.isArray(item)) {
        let copy: unknown[] | undefined;
        for (let index = 0; index < item.length; index += 1) {
          path.push(index);
          const member = plain(item[index], path);
          path.pop();
          if (member === item[index]) continue;
          copy ??= item.slice();
          copy[index] = member;
        }
        return copy ?? item;
      }
      const bytes = bytesOf(item);
      const tag = Object.prototype.toString.call(item).slice(8, -1);
      if (bytes) {
        const isInline = bytes.length <= inlineLimit;
        specials.push([path.slice(), tag, isInline ? base64.encode(bytes) : parts.push(bytes) - 1]);
        return null;
      }
      if (tag === 'Date') {
        specials.push([path.slice(), 'Date', (item as Date).getTime()]);
        return null;
      }
      if (item instanceof Error || tag === 'Error') {
        const { name, message, stack, cause } = item as Error;
        const record = { ...item, name, message, stack, cause };
        specials.push([path.slice(), 'Error', 0]);
        return plainRecord(record, path);
      }
      if (tag !== 'Object') throw new TypeError(`A ${tag} cannot be sent between page and host.`);
      return plainRecord(item as Record<string, unknown>, path);
    }

    function plainRecord(item: Record<string, unknown>, path: Path): unknown {
      let copy: Record<string, unknown> | undefined;
      for (const key of Object.keys(item)) {
        const value = item[key];
        if (value === undefined) continue; // An absent member: JSON leaves it out.
        path.push(key);
        const member = plain(value, path);
        path.pop();
        if (member === value) continue;
        copy ??= { ...item };
        copy[key] = member;
      }
      return copy ?? item;
    }

    const plainValue = plain(value, []);
    return { text: JSON.stringify([plainValue, specials]), parts };
  }

  function revive(kind: string, data: unknown, plainValue: unknown, parts: Uint8Array[]): unknown {
    if (kind === 'undefined') return undefined;
    if (kind === 'number') return Number(data);
    if (kind === 'bigint') return BigInt(String(data));
    if (kind === 'Date') return new Date(data === null ? Number.NaN : Number(data));
    if (kind === 'Error') {
      const { message, ...members } = plainValue as Record<string, unknown>;
      const error = new Error(String(message));
      for (const [name, member] of Object.entries(members))
        Object.defineProperty(error, name, { value: member, writable: true, configurable: true });
      return error;
    }
    const bytes = typeof data === 'number' ? parts[data] : base64.decode(String(data));
    if (!bytes) throw new TypeError('The bytes of a value are missing.');
    const create = typedArrays[kind];
    if (!create) return bytes;
    const { buffer, byteOffset, byteLength } = bytes;
    const isWhole = byteOffset === 0 && byteLength === buffer.byteLength;
    return create((isWhole ? buffer : buffer.slice(byteOffset, byteOffset + byteLength)) as ArrayBuffer);
  }

  function unpack(text: string, parts: Uint8Array[]): unknown {
    const [value, specials] = JSON.parse(text) as [unknown, Special[]];
    const root = { value };
    // An error's members stand after it in the list, so the last come first.
    for (const [path, kind, data] of specials.reverse()) {
      const steps = ['value', ...path];
      const last = steps.pop() as string | number;
      let holder: Record<string | number, unknown> = root;
      for (const step of steps) {
        // Only what the text itself brought may be changed, never a prototype.
        if (!Object.hasOwn(holder, step)) throw new TypeError('The value does not fit its description.');
        holder = holder[step] as Record<string | number, unknown>;
      }
      if (!Object.hasOwn(holder, last)) throw new TypeError('The value does not fit its description.');
      holder[last] = revive(kind, data, holder[last], parts);
    }
    return root.value;
  }

  return { pack, unpack };
}
