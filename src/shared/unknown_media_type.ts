/** Of files whose kind nobody knows. */
export const UNKNOWN_MEDIA_TYPE = 'application/octet-stream';
