import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { escapeAttribute } from 'entities';
import { Parser } from 'htmlparser2';
import { decodePercent } from '../../shared/addresses';
import { findProjectFile, type ProjectFolders } from '../projects/project_files';

type Attributes = Readonly<Record<string, string>>;

/** A tag by which a page loads a file, from its first sign to behind its last. */
interface PartTag {
  start: number;
  end: number;
  address: string;
  /** Takes the place of the tag. */
  write(text: string): string;
  /** It waits for the whole page, as no script does that stands in it; modules always do. */
  isLast?: boolean;
}

const openTag = (name: string, attributes: Attributes): string =>
  `<${[name, ...Object.entries(attributes).map(([key, value]) => `${key}="${escapeAttribute(value)}"`)].join(' ')}>`;

function writeScript({ src: _src, ...others }: Attributes, text: string): string {
  // Behind the sign for a comment's start, the browser may take the end tag for a part of the script.
  const end = text.includes('<!--') ? '\n//-->' : '';
  return `${openTag('script', others)}${text}${end}</script>`;
}

/** Follows scripts to their end tags alone: to follow all tags takes minutes where a page nests enough of them. */
class TagParser extends Parser {
  protected override isVoidElement(name: string): boolean {
    return name !== 'script';
  }
}

function findParts(page: string): PartTag[] {
  const found: PartTag[] = [];
  let script: { start: number; attributes: Attributes } | undefined;
  const parser = new TagParser({
    onopentag(name, attributes) {
      const { startIndex: start, endIndex } = parser;
      const { rel = '', href: address } = attributes;
      const kinds = rel.toLowerCase().split(/\s+/);
      if (name === 'script') script = { start, attributes };
      if (name !== 'link' || !address || !kinds.includes('stylesheet') || kinds.includes('alternate')) return;
      const write = (text: string) => `${openTag('style', attributes)}${text}</style>`;
      found.push({ start, end: endIndex + 1, address, write });
    },
    onclosetag(name, isImplied) {
      if (name !== 'script' || !script || isImplied) return;
      const { start, attributes } = script;
      const { src: address, type = '', defer } = attributes;
      if (!address) return;
      found.push({
        start,
        end: page.indexOf('>', parser.endIndex) + 1,
        address,
        write: (text) => writeScript(attributes, text),
        isLast: defer !== undefined && type.trim().toLowerCase() !== 'module',
      });
    },
  });
  parser.end(page);
  return found;
}

/** What a file holds. With a backslash its end tags end nothing, and mean the same to scripts and style sheets. */
async function readPart(path: string, folders: ProjectFolders): Promise<string | null> {
  try {
    const bytes = await readFile(await findProjectFile(folders, path));
    return new TextDecoder().decode(bytes).replace(/<\/(?=script|style)/gi, '<\\/');
  } catch {
    return null;
  }
}

/**
 * A page with its own scripts and style sheets written into it, since whoever shows it lets it load nothing. It names
 * them by paths from its own folder. A tag without such a file stays as it is.
 */
export async function inlineParts(file: string, folders: ProjectFolders): Promise<string | Buffer> {
  const bytes = await readFile(file);
  const page = bytes.toString();
  const texts = new Map<string, string | null>();
  const pieces: string[] = [];
  const last: string[] = [];
  let end = 0;
  for (const part of findParts(page)) {
    const path = join(dirname(file), decodePercent(part.address.trim().replace(/[?#].*$/s, '')));
    const text = texts.get(path) ?? (await readPart(path, folders));
    texts.set(path, text);
    if (text === null) continue;
    pieces.push(page.slice(end, part.start));
    (part.isLast ? last : pieces).push(part.write(text));
    end = part.end;
  }
  return end === 0 ? bytes : [...pieces, page.slice(end), ...last].join('');
}
