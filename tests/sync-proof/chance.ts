/** Makes random numbers, always the same ones for the same seed. */
export class Chance {
  constructor(private state: number) {}

  /** Returns a whole number from 0 to below `end`. */
  below(end: number): number {
    this.state = (this.state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) % end;
  }
  one = <Item>(items: Item[]): Item => items[this.below(items.length)]!;
}
