import { isSafeMarkdownUrl } from './url_filter';

/**
 * The attributes that an element of a message may have, by the names that React gives them. Nothing here runs a script,
 * loads a file, takes the focus, covers what stands around the message or passes for a part of the application.
 */
const ALLOWED_ATTRIBUTES: ReadonlyMap<string, string> = new Map(
  `abbr align alt cite=cite colspan=colSpan datetime=dateTime dir headers high href id lang low max min
   open optimum reversed rowspan=rowSpan scope span src start title type valign=vAlign value`
    .split(/\s+/)
    .map((entry) => {
      const [name = '', reactName = name] = entry.split('=');
      return [name, reactName];
    }),
);
const ADDRESSES = new Set(['href', 'src', 'cite']);

export type HtmlAttributes = Readonly<Record<string, string | true>>;

/** The attributes of a raw HTML element that reach the page. */
export function sanitizeMarkdownAttributes(attributes: Readonly<Record<string, string>>): HtmlAttributes {
  const kept: Record<string, string | true> = {};
  for (const [writtenName, value] of Object.entries(attributes)) {
    const name = writtenName.toLowerCase();
    const reactName = ALLOWED_ATTRIBUTES.get(name);
    if (!reactName) continue;
    if (ADDRESSES.has(name)) {
      const address = isSafeMarkdownUrl(value);
      if (address) kept[reactName] = address;
    } else if (name === 'open' || name === 'reversed') {
      kept[reactName] = true;
    } else {
      kept[reactName] = name === 'align' ? value.toLowerCase() : value;
    }
  }
  return kept;
}
