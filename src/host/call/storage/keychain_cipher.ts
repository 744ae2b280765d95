import type { StringSealer } from '../../../platform/app_port';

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
      return false;
    }
  }

  return {
    isAvailable,
    encrypt(text) {
      if (!isAvailable())
        throw new Error('[PROXY_CRYPTO_UNAVAILABLE] 系统钥匙串加密不可用，拒绝以明文保存代理密码');
      return `${CIPHER_PREFIX}${Buffer.from(sealer.seal(text)).toString('base64')}`;
    },
    decrypt(sealedText) {
      if (!sealedText.startsWith(CIPHER_PREFIX))
        throw new Error('[PROXY_CRYPTO_INVALID] 代理密码密文格式无效');
      if (!isAvailable()) throw new Error('[PROXY_CRYPTO_UNAVAILABLE] 系统钥匙串解密不可用');
      return sealer.unseal(Buffer.from(sealedText.slice(CIPHER_PREFIX.length), 'base64'));
    },
  };
}
