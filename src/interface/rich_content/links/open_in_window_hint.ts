import { inLocale } from '../../texts/bilingual_text';

/** The words that a chip's title adds to its name. */
export const openInWindowHint = () =>
  inLocale({ zh: '（⌘/Ctrl+点击在独立窗口打开）', en: ' (⌘/Ctrl+click opens a window)' });
