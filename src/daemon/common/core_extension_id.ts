/** What comes with the daemon itself belongs to this extension. */
export const CORE_EXTENSION_ID = '@tessarin.core';
