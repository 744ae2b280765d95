/** Chinese sentences go on without a blank. */
const LONGEST = /^(?:(?:https?|ftp):\/\/|www\.)[^\s<\u2014\u2018-\u201d\u2026\u3000-\u9fff\uff00-\uffef]+/i;
const closingOf: Partial<Record<string, string>> = { '(': ')', '[': ']', '{': '}' };

/** Where the quote or bracket ends that the address stands in; what opens within it belongs to it. */
function findOuterEnd(address: string, before: string): number {
  const expected: string[] = [];
  for (let index = 0; index < address.length; index += 1) {
    const sign = address.charAt(index);
    const closing = closingOf[sign];
    if (closing) expected.push(closing);
    else if (/[)\]}]/.test(sign) && expected.pop() !== sign) return index;
    else if (/["']/.test(sign) && sign === before) return index;
  }
  return address.length;
}

/** The web address that a running text begins with, without what belongs to the sentence; empty when there is none. */
export function readWrittenAddress(text: string, before = ''): string {
  const [longest = ''] = LONGEST.exec(text) ?? [];
  return longest.slice(0, findOuterEnd(longest, before)).replace(/[.,:;!?]+$/, '');
}
