/**
 * The update server of this edition, an https address without a slash at its end. Empty while there is none:
 * then checks ask nobody and say so.
 */
export const OFFICIAL_UPDATE_BASE_URL: string = '';
