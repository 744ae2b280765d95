/** The extension to which everything belongs that comes with the daemon itself. */
export const CORE_EXTENSION_ID = '@tessarin.core';
/** Shows texts, and edits them. */
export const TEXT_RENDERER_ID = `${CORE_EXTENSION_ID}:text`;
