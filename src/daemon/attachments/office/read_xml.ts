import { Parser } from 'htmlparser2';

type Attributes = Readonly<Record<string, string>>;

/** Hears what an XML text holds. Names come without their prefixes, which each program chooses for itself. */
export interface XmlReader {
  open?: (name: string, attributes: Attributes) => void;
  text?: (text: string) => void;
  close?: (name: string) => void;
  /** Whether the rest doesn't matter any more. */
  hasEnough?: () => boolean;
}

const BYTES_AT_ONCE = 65_536;
/** Nobody writes so many elements into each other, and the parser needs ever longer for them. */
const DEEPEST = 2000;

const withoutPrefix = (name: string): string => name.slice(name.indexOf(':') + 1);

/** An attribute by its name; the one with a prefix, where there are two. */
export function valueIn(attributes: Attributes, name: string): string | undefined {
  const prefixed = Object.keys(attributes).find((key) => key.endsWith(`:${name}`));
  return attributes[prefixed ?? name];
}

export const isOn = (value: string | undefined): boolean =>
  value === '1' || value === 'true' || value === 'on';

export function readXml(part: Uint8Array | undefined, reader: XmlReader): void {
  if (!part) return;
  let depth = 0;
  const parser = new Parser(
    {
      onopentag(name, attributes) {
        depth += 1;
        if (depth > DEEPEST) throw new Error('The file has too many elements within each other.');
        reader.open?.(withoutPrefix(name), attributes);
      },
      ontext: (text) => reader.text?.(text),
      onclosetag(name) {
        depth -= 1;
        reader.close?.(withoutPrefix(name));
      },
    },
    { xmlMode: true },
  );
  const decoder = new TextDecoder();
  for (let start = 0; start < part.length && !reader.hasEnough?.(); start += BYTES_AT_ONCE)
    parser.write(decoder.decode(part.subarray(start, start + BYTES_AT_ONCE), { stream: true }));
  parser.end();
}
