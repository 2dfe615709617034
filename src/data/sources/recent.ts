/** A map that keeps only the entries that were used last, up to a number. */
export class Recent<Key, Value> extends Map<Key, Value> {
  constructor(private readonly most: number) {
    super();
  }
  override get(key: Key): Value | undefined {
    const value = super.get(key);
    if (value !== undefined) this.#renew(key, value);
    return value;
  }
  override set(key: Key, value: Value): this {
    this.#renew(key, value);
    if (this.size > this.most) this.delete(this.keys().next().value!);
    return this;
  }
  #renew(key: Key, value: Value): void {
    super.delete(key);
    super.set(key, value);
  }
}
