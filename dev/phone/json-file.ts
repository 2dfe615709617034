import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** A map that is stored in a file. Every change is on the disk at once, whole or not at all. */
export class JsonFile<Value> extends Map<string, Value> {
  readonly #file: string;

  constructor(file: string) {
    super();
    const stored = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {};
    for (const [key, value] of Object.entries(stored)) super.set(key, value as Value);
    this.#file = file;
  }

  override set(key: string, value: Value): this {
    super.set(key, value);
    this.#write();
    return this;
  }
  /** Sets many values, and writes the file only once. */
  setAll(entries: Iterable<[string, Value]>): void {
    for (const [key, value] of entries) super.set(key, value);
    this.#write();
  }
  override delete(key: string): boolean {
    const there = super.delete(key);
    if (there) this.#write();
    return there;
  }
  override clear(): void {
    super.clear();
    this.#write();
  }

  #write(): void {
    mkdirSync(dirname(this.#file), { recursive: true });
    const text = JSON.stringify(Object.fromEntries(this));
    writeFileSync(`${this.#file}.new`, text, { mode: 0o600 });
    renameSync(`${this.#file}.new`, this.#file);
  }
}
