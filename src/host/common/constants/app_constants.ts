/** The kinds of address that may leave the application for the system's own programs. */
export const ALLOWED_EXTERNAL_PROTOCOLS: readonly string[] = ['http:', 'https:', 'mailto:'];

/**
 * The update server of this edition, an https address without a slash at its end. Empty while there is none:
 * then checks ask nobody and say so.
 */
export const OFFICIAL_UPDATE_BASE_URL: string = '';

/** The storage that all windows of the application share. */
export const WINDOW_PARTITION = 'persist:tessarin-desktop';
