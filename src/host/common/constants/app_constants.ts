/** The kinds of address that may leave the application for the system's own programs. */
export const ALLOWED_EXTERNAL_PROTOCOLS: readonly string[] = ['http:', 'https:', 'mailto:'];

/** The storage that all windows of the application share. */
export const WINDOW_PARTITION = 'persist:tessarin-desktop';

export const MAIN_WINDOW_SIZE = { width: 1280, height: 840 };
