interface PressedKey {
  key: string;
  code: string;
  keyCode: number;
}

const SIGNS: Partial<Record<string, string>> = { BracketLeft: '[', BracketRight: ']' };

/** What a key means in a shortcut: the Latin letter or sign that it writes. In other alphabets its place counts. */
export function shortcutKeyOf({ key, code, keyCode }: PressedKey): string {
  // Browsers number Latin letters so, and the keys that would write them where the keyboard has other letters.
  if (keyCode >= 65 && keyCode <= 90) return String.fromCharCode(keyCode).toLowerCase();
  const isOfOtherAlphabet = /^(?!\p{Script=Latin})\p{L}/u.test(key);
  return (isOfOtherAlphabet && SIGNS[code]) || key;
}
