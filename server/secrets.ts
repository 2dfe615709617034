import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const CIPHER = 'aes-256-gcm';
const KEY_LENGTH = 32;
const IV_LENGTH = 12;
const TAG_LENGTH = 16;

/**
 * Encrypts what the server needs again, such as its password at a mail server. The key is in a file
 * beside the database, so a copy of the database alone reveals nothing.
 */
export class Secrets {
  readonly #file: string;

  constructor(folder: string) {
    this.#file = join(folder, 'secrets.key');
  }

  /** Tells the keys of two machines apart without revealing them. */
  get keyName(): string {
    const key = this.#key() ?? this.#makeKey();
    return createHash('sha256').update(key).digest('hex');
  }

  seal(secret: string): string {
    const iv = randomBytes(IV_LENGTH);
    const cipher = createCipheriv(CIPHER, this.#key() ?? this.#makeKey(), iv);
    const sealed = Buffer.concat([cipher.update(secret, 'utf8'), cipher.final()]);
    return Buffer.concat([iv, cipher.getAuthTag(), sealed]).toString('base64');
  }

  /**
   * Returns undefined if the secret was encrypted with a key that is gone. Then people have to
   * enter it again.
   */
  open(sealed: string | null | undefined): string | undefined {
    const key = this.#key();
    if (!sealed || !key) return undefined;
    try {
      const bytes = Buffer.from(sealed, 'base64');
      const begin = IV_LENGTH + TAG_LENGTH;
      const options = { authTagLength: TAG_LENGTH };
      const decipher = createDecipheriv(CIPHER, key, bytes.subarray(0, IV_LENGTH), options);
      decipher.setAuthTag(bytes.subarray(IV_LENGTH, begin));
      return decipher.update(bytes.subarray(begin), undefined, 'utf8') + decipher.final('utf8');
    } catch {
      return undefined;
    }
  }

  #key(): Buffer | undefined {
    try {
      const key = readFileSync(this.#file);
      return key.length === KEY_LENGTH ? key : undefined;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
      throw error;
    }
  }

  /**
   * Makes the key. Its file is written whole or not at all: half a key would be useless, and nobody
   * would notice that the key is missing.
   */
  #makeKey(): Buffer {
    const key = randomBytes(KEY_LENGTH);
    const draft = `${this.#file}.new`;
    writeFileSync(draft, key, { mode: 0o600, flush: true });
    renameSync(draft, this.#file);
    return key;
  }
}
