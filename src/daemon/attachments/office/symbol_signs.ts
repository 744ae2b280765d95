/** Ticks, boxes and arrows of Wingdings, from a place in that font on. */
const WINGDINGS: readonly [place: number, signs: string][] = [
  [0x6e, '■□□❑❒'],
  [0x78, '☒'],
  [0xa8, '□'],
  [0xdf, '←→↑↓↖↗↙↘←→↑↓↖↗↙↘⇦⇨⇧⇩↔↕↖↗↙↘'],
  [0xfb, '✗✓☒☑'],
];

/** A sign that is named by its place in a font; nothing where only the font knows what it looks like. */
export function readSign(font = '', place = ''): string {
  const code = Number.parseInt(place, 16);
  // Half a sign is none either.
  const isOfFont = (code >= 0xd800 && code < 0xf900) || (code < 0x100 && /dings|symbol/i.test(font));
  if (!isOfFont) return code > 0x1f ? String.fromCharCode(code) : '';
  if (!/^wingdings$/i.test(font)) return '';
  for (const [first, signs] of WINGDINGS) {
    const sign = signs[(code & 0xff) - first];
    if (sign) return sign;
  }
  return '';
}
