/*
 * Turns a text into a prefixed base64 string through the given sealer, and back. The prefix marks
 * what `encrypt` made, and `decrypt` insists on it. Both ask for availability on each call and
 * throw when it is lacking.
 */
import type { StringSealer } from '../../../platform/app_port';
import { proxyTexts } from '../../common/texts/proxy_texts';

const CIPHER_PREFIX = 'safeStorage:v1:';

/** Seals texts for files with the system's keychain; fails rather than leave one in the clear. */
export interface KeychainCipher {
  isAvailable(): boolean;
  encrypt(text: string): string;
  decrypt(sealedText: string): string;
}

export function createKeychainCipher(sealer: StringSealer): KeychainCipher {
  function isAvailable(): boolean {
    try {
      return sealer.isAvailable();
    } catch {
      // A sealer that throws when asked counts as unavailable, so callers get the error with its
      // code instead.
      return false;
    }
  }

  return {
    isAvailable,
    encrypt(text) {
      if (!isAvailable()) throw new Error(`[PROXY_CRYPTO_UNAVAILABLE] ${proxyTexts().keychainCannotSeal}`);
      return `${CIPHER_PREFIX}${Buffer.from(sealer.seal(text)).toString('base64')}`;
    },
    decrypt(sealedText) {
      // Checked before availability, so a text in another form is reported as damaged even while
      // the keychain can't be used.
      if (!sealedText.startsWith(CIPHER_PREFIX))
        throw new Error(`[PROXY_CRYPTO_INVALID] ${proxyTexts().damagedPassword}`);
      if (!isAvailable()) throw new Error(`[PROXY_CRYPTO_UNAVAILABLE] ${proxyTexts().keychainCannotUnseal}`);
      return sealer.unseal(Buffer.from(sealedText.slice(CIPHER_PREFIX.length), 'base64'));
    },
  };
}
