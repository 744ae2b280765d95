import { createContext } from 'react';

/**
 * Whether the page around is on show. Its dialogs and popovers leave with it, and are there again
 * when the user comes back.
 */
export const PageShown = createContext(true);
