/** Titles, tips and labels: longer than anybody reads. */
export const LONGEST_TEXT = 1_000;
/** A page's words in a dialog. */
export const LONGEST_MESSAGE = 10_000;
/** No server takes a longer one. */
export const LONGEST_ADDRESS = 32_768;

/** Pages can make addresses of megabytes, and change them all the time. */
export const cutAddress = (url: string): string => url.slice(0, LONGEST_ADDRESS);

/** With this one every page begins. It belongs to no history. */
export const EMPTY_PAGE = 'about:blank';
