/** What has no shape of its own. Joiners and selectors of variants are a part of the letters and pictures beside them. */
const SHAPELESS =
  /(?!\r\n|[\t\n\u200c\u200d]|\p{Variation_Selector})[\p{Cc}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}]/gu;

/**
 * Shows the signs that nobody would see, by their numbers: some turn the direction of what follows, so that the name of
 * a program reads as that of a document.
 */
export const showControls = (text: string): string =>
  text.replace(
    SHAPELESS,
    (sign) => `[U+${sign.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}]`,
  );
