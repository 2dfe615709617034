import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const CIPHER = 'aes-256-gcm';
const KEY_LENGTH = 32;
const IV_LENGTH = 12;
const TAG_LENGTH = 16;

/**
 * What the server must use again, such as its password at a mail server, is kept encrypted. The key lies
 * in a file beside the database: whoever gets hold of the database alone can read none of it.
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

  /** Nothing, if it was sealed with a key that is gone: then it has to be entered anew. */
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

  /** Whole or not there: half a key would open nothing and hide that it is missing. */
  #makeKey(): Buffer {
    const key = randomBytes(KEY_LENGTH);
    const draft = `${this.#file}.new`;
    writeFileSync(draft, key, { mode: 0o600, flush: true });
    renameSync(draft, this.#file);
    return key;
  }
}
