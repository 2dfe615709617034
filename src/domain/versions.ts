interface Version {
  numbers: number[];
  /** The part behind the hyphen: "dev" and 3 for "v1.5.0-dev.3". */
  stage: (string | number)[];
}

function parse(text: string): Version | null {
  const match = /^v?(\d+)\.(\d+)\.(\d+)(?:-([\da-z.-]+))?/i.exec(text);
  if (!match) return null;
  const stage = match[4]?.split('.').map((part) => (/^\d+$/.test(part) ? Number(part) : part));
  return { numbers: match.slice(1, 4).map(Number), stage: stage ?? [] };
}

function compareParts(one?: string | number, other?: string | number): number {
  if (one === other) return 0;
  if (one === undefined) return -1;
  if (other === undefined) return 1;
  if (typeof one !== typeof other) return typeof one === 'number' ? -1 : 1;
  return one < other ? -1 : 1;
}

/**
 * Compares two versions by the rules of Semantic Versioning. Returns 1 if the first is newer. A
 * text that isn't a version is neither newer nor older.
 */
export function compareSemver(one: string, other: string): -1 | 0 | 1 {
  const [a, b] = [parse(one), parse(other)];
  if (!a || !b) return 0;
  const place = a.numbers.findIndex((number, at) => number !== b.numbers[at]);
  if (place >= 0) return a.numbers[place]! > b.numbers[place]! ? 1 : -1;
  // A release is newer than all its pre-releases.
  if (!a.stage.length || !b.stage.length)
    return Math.sign(b.stage.length - a.stage.length) as -1 | 0 | 1;
  for (let at = 0; at < Math.max(a.stage.length, b.stage.length); at++) {
    const order = compareParts(a.stage[at], b.stage[at]);
    if (order) return order as -1 | 1;
  }
  return 0;
}
