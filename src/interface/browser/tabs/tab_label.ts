/*
 * Labels a tab by its title, else its address, and cuts labels over 12 characters with an
 * ellipsis.
 */
import type { BrowserTabDto } from '../../../shared/api/browser_tabs';

const LONGEST_LABEL = 12;

export const describeTab = ({ title, url }: Pick<BrowserTabDto, 'title' | 'url'>) => (title || url).trim();

export function shortenTabLabel(label: string): string {
  const characters = [...label];
  return characters.length > LONGEST_LABEL ? `${characters.slice(0, LONGEST_LABEL).join('')}…` : label;
}
