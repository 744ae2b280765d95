/**
 * An address with letters in place of their codes, as the user would write it; the browser reads it the same. Blanks and
 * signs keep their codes, since they could make it look like another one.
 */
export const readableAddress = (url: string): string =>
  url.replace(/(?:%[89a-f][\da-f])+/gi, (codes) => {
    try {
      return decodeURIComponent(codes).replace(/[^\p{L}\p{M}\p{N}]/gu, encodeURIComponent);
    } catch {
      return codes; // No letters of today's encoding.
    }
  });
