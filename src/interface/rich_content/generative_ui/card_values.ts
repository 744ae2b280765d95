/*
 * Turns loosely typed card props into values that the cards can draw without further checks. The
 * small readers drop what has the wrong type instead of throwing, which matters because a card may
 * be drawn from markup that is still coming in. The readers of looks and emotions build on them
 * and fill gaps with numbered names in the current language.
 */
import { hasScheme } from '../../../shared/addresses';
import { getCardTexts } from './card_texts';
import type { OpenUiProps, OpenUiValue } from './openui_element';

type Row = readonly OpenUiValue[];

const isList = (value: OpenUiValue | undefined): value is Row => Array.isArray(value);

/** The text of a value, trimmed; anything else is empty. */
export const textOf = (value: OpenUiValue | undefined): string =>
  typeof value === 'string' ? value.trim() : '';

/** The lists in a list, without empty ones. */
export const rowsOf = (value: OpenUiValue | undefined): readonly Row[] =>
  isList(value) ? value.filter((item) => isList(item)).filter((row) => row.length > 0) : [];

/** The texts in a list, as they stand. */
export const textsOf = (value: OpenUiValue | undefined): readonly string[] =>
  isList(value) ? value.filter((item) => typeof item === 'string').filter((text) => text.trim() !== '') : [];

/** Shown by the page itself; any other address through the resource renderer. */
export const isDirectAddress = (address: string): boolean => /^(?:https?|data|blob):/i.test(address);

export interface Look {
  title: string;
  uri: string;
  note: string;
}

export function readLooks({ looks }: OpenUiProps): readonly Look[] {
  if (typeof looks === 'string')
    return looks.trim() ? [{ title: getCardTexts().onlyLook, uri: looks.trim(), note: '' }] : [];
  // Rows win: as soon as one is filled, loose texts in the same list are ignored. A row with a
  // title but no address is kept, and its look then shows an initial.
  const written = rowsOf(looks).map(([title, uri, note], index) => ({
    title: textOf(title) || getCardTexts().look(index + 1),
    uri: textOf(uri),
    note: textOf(note),
  }));
  if (written.length > 0) return written;
  // Filtering comes before numbering, so an address, a plain word and another address give looks 1
  // and 2, without a gap.
  return textsOf(looks)
    .map((text) => text.trim())
    .filter((text) => hasScheme(text) || isDirectAddress(text))
    .map((uri, index) => ({ title: getCardTexts().look(index + 1), uri, note: '' }));
}

export interface Emotion {
  key: string;
  label: string;
  imageUri: string;
  audioUri: string;
  sampleLine: string;
  cueNote: string;
}

export const readEmotions = ({ emotionPalette }: OpenUiProps): readonly Emotion[] =>
  rowsOf(emotionPalette).map((row, index) => {
    // Short rows are filled up with empty texts. A third row [7, "calm"] has no text as its key,
    // so it gets "custom_3" and keeps the label "calm"; ["happy"] uses its key as the label too.
    const [key = '', label, imageUri = '', audioUri = '', sampleLine = '', cueNote = ''] = row.map(textOf);
    return {
      key: key || `custom_${index + 1}`,
      label: label || key || getCardTexts().emotion(index + 1),
      imageUri,
      audioUri,
      sampleLine,
      cueNote,
    };
  });

/**
 * The values are names of CSS variables without the dashes. "Happy" is lowered to "happy" and
 * gives "warning", which the swatch paints as var(--warning); "custom_2" is not listed and gives
 * "primary".
 */
const TONES: Readonly<Record<string, string>> = {
  neutral: 'muted-foreground',
  calm: 'muted-foreground',
  happy: 'warning',
  surprised: 'warning',
  sad: 'info',
  fearful: 'info',
  angry: 'destructive',
  disgusted: 'destructive',
};

/** The role of the colour that stands for an emotion. */
export const emotionTone = (key: string): string => TONES[key.toLowerCase()] ?? 'primary';
