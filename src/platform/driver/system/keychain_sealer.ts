import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import type { StringSealer } from '../../app_port';

/** The system's place for one secret text. Both functions fail when it can't be reached or stays locked. */
export interface KeyStore {
  /** Nothing when none was kept so far. */
  read(): string | undefined;
  write(secret: string): void;
}

const KEY_LENGTH = 32;
const NONCE_LENGTH = 12;
const TAG_LENGTH = 16;

/** Seals texts with a key that only the system's keychain holds. */
export class KeychainSealer implements StringSealer {
  private key: Buffer | undefined;

  /** The store is looked up when it is needed: its place depends on settings that come later. */
  constructor(private readonly findStore: () => KeyStore | undefined) {}

  isAvailable(): boolean {
    try {
      this.requireKey();
      return true;
    } catch {
      return false;
    }
  }

  seal(text: string): Uint8Array {
    const nonce = randomBytes(NONCE_LENGTH);
    const cipher = createCipheriv('aes-256-gcm', this.requireKey(), nonce);
    return Buffer.concat([nonce, cipher.update(text, 'utf8'), cipher.final(), cipher.getAuthTag()]);
  }

  unseal(sealed: Uint8Array): string {
    const nonce = sealed.subarray(0, NONCE_LENGTH);
    const decipher = createDecipheriv('aes-256-gcm', this.requireKey(), nonce);
    decipher.setAuthTag(sealed.subarray(-TAG_LENGTH));
    const text = decipher.update(sealed.subarray(NONCE_LENGTH, -TAG_LENGTH));
    return Buffer.concat([text, decipher.final()]).toString('utf8');
  }

  private requireKey(): Buffer {
    if (this.key) return this.key;
    const store = this.findStore();
    if (!store) throw new Error('The system has no keychain.');
    let kept = store.read();
    if (!kept) {
      store.write(randomBytes(KEY_LENGTH).toString('base64'));
      // Sealed texts must be readable later, so only a key that comes back from the keychain is used.
      kept = store.read();
    }
    const key = Buffer.from(kept ?? '', 'base64');
    if (key.length !== KEY_LENGTH) throw new Error('The system keychain does not keep what it is given.');
    this.key = key;
    return key;
  }
}
