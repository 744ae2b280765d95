/** What comes with the daemon itself belongs to this extension. */
export const CORE_EXTENSION_ID = '@tessarin.core';
/** Shows texts, and edits them. */
export const TEXT_RENDERER_ID = `${CORE_EXTENSION_ID}:text`;
