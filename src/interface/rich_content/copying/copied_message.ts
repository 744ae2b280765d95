import { copyContent } from './copied_content';

/** The texts of a drawn message as a selection of them would be copied; null where the page draws only part of them. */
export function copyTexts(message: Element): string | null {
  if (message.querySelector('[data-testid="show-more-of-answer"], [data-undrawn], [data-undrawn-rows]'))
    return null;
  const range = document.createRange();
  const texts = [...message.querySelectorAll('[data-item="text"]')].map((text) => {
    range.selectNodeContents(text);
    return copyContent(range).innerHTML;
  });
  return texts.join('') || null;
}
