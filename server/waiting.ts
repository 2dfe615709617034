/** Keeps things for a while, until they are taken out once. */
export class Waiting<Thing> {
  #things = new Map<string, { thing: Thing; until: number }>();
  put(key: string, thing: Thing, ms: number): void {
    // Things that nobody takes would stay for ever, so each new one clears out those whose time is
    // over.
    for (const [old, { until }] of this.#things) if (until < Date.now()) this.#things.delete(old);
    this.#things.set(key, { thing, until: Date.now() + ms });
  }
  see(key: string | undefined): Thing | undefined {
    const found = this.#things.get(key ?? '');
    return found && found.until > Date.now() ? found.thing : undefined;
  }
  /**
   * Deletes the thing even if its time is over; a second call gets undefined.
   */
  take(key: string | undefined): Thing | undefined {
    const thing = this.see(key);
    this.#things.delete(key ?? '');
    return thing;
  }
}
