/** No address holds them, but the Chinese sentence around it may go on with one. */
const SIGNS = '\\s<\\u2014\\u2018\\u201c\\u201d\\u2026\\u3000-\\u3004\\u3008-\\u3020\\uff00-\\uffef';
/** Letters of languages that set no blank between an address and the next word. */
const DENSE = '\\u3005-\\u3007\\u3021-\\u9fff\\uac00-\\ud7af';
/** Behind a Latin word such letters go on with the sentence; behind a slash or the like they name a page. */
const NAME = `(?<=[/=?#&_-]|www\\.|_\\()[${DENSE}][^${SIGNS}\\u2019/]*`;
const LONGEST = new RegExp(
  `^(?:(?:https?|ftp)://|www\\.)(?:${NAME}|[^${SIGNS}${DENSE}\\u2019]|\\u2019(?=[a-z\\u00c0-\\u024f]))+`,
  'i',
);
/** The same where a bracket or a quote tells its end. */
const ENCLOSED = new RegExp(`^(?:(?:https?|ftp)://|www\\.)[^${SIGNS}]+`, 'i');
const closingOf: Partial<Record<string, string>> = {
  '(': ')',
  '[': ']',
  '{': '}',
  '«': '»',
  '‹': '›',
};

/**
 * No host has them: they begin the ending of a word, as in “example.com's”, or end a sentence. Only the name of a port stands
 * for one, as in `http://localhost:PORT`.
 */
const BEHIND_HOST =
  /['\u02bc\u200e\u200f]|:(?=\p{L})(?![\w-]*port)|(?![\0-\x7f\u00b7\u30fb])[\p{Pd}\p{Po}\p{Pi}\p{Pf}]/iu;

/** Where the text goes on right behind the host, if it does. A log-in before that may have any sign. */
function findHostEnd(address: string): number {
  const [, start = '', host = ''] = /^((?:\w+:\/\/)?(?:[^/?#]*@)?)([^/?#]*)/.exec(address) ?? [];
  const end = host.startsWith('[') ? -1 : host.search(BEHIND_HOST);
  return end < 0 ? address.length : start.length + end;
}

/** The end of the quote or bracket that the address stands in; what opens within it belongs to it. */
function findOuterEnd(address: string, before: string): number {
  const expected: string[] = [];
  const end = findHostEnd(address);
  for (let index = 0; index < end; index += 1) {
    const sign = address.charAt(index);
    const closing = closingOf[sign];
    if (closing) expected.push(closing);
    else if (/[)\]}»›]/.test(sign) && expected.pop() !== sign) return index;
    else if (sign === '"' && sign === before) return index;
    // Before a letter it stands within a word, as in “l'équipe”.
    else if (sign === "'" && sign === before && !/\p{L}/u.test(address.charAt(index + 1))) return index;
  }
  return end;
}

/** The web address that a running text begins with, without what belongs to the sentence; empty when there is none. */
export function readWrittenAddress(text: string, before = ''): string {
  const [enclosed = ''] = /^["'([]$/.test(before) ? (ENCLOSED.exec(text) ?? []) : [];
  const end = findOuterEnd(enclosed, before);
  if (end < enclosed.length) return enclosed.slice(0, end);
  const [longest = ''] = LONGEST.exec(text) ?? [];
  return longest
    .slice(0, findOuterEnd(longest, before))
    .replace(/(?:[.,:;!?([{]|(?![\0-\x7f])[\p{Pd}\p{Po}\p{Pi}])+$/u, '');
}
