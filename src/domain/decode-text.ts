import { analyse, type EncodingName } from 'chardet';

/**
 * The encodings in which spreadsheets save texts that aren't Unicode. `plain` is the detector's
 * name for texts without the few characters in which Windows differs. `languages` are those that
 * need the encoding.
 */
const CODE_PAGES: readonly [name: string, plain: EncodingName | undefined, languages: string][] = [
  ['windows-1252', 'ISO-8859-1', 'de fr es it pt nl sv da nb fi'],
  ['windows-1250', 'ISO-8859-2', 'pl cs sk hu ro sl hr bs sq'],
  ['windows-1251', undefined, 'ru uk be bg mk sr'],
  ['windows-1253', 'ISO-8859-7', 'el'],
  ['windows-1254', 'ISO-8859-9', 'tr az'],
  ['windows-1257', undefined, 'lt lv et'],
];

const SPACE = 32;
const isForeign = (byte: number) => byte > 127;
const isLetter = (byte: number) => isForeign(byte) || ((byte | 32) >= 97 && (byte | 32) <= 122);
/** This many letters are enough for a guess. */
const ENOUGH = 20_000;

/** Returns the words with letters beyond ASCII. In a long text the detector would hardly notice them. */
function tellingWords(bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  const found: number[] = [];
  let start = 0;
  for (let at = 0; at <= bytes.length && found.length < ENOUGH; at += 1) {
    if (at < bytes.length && at - start < 50 && isLetter(bytes[at]!)) continue;
    const word = bytes.subarray(start, at);
    if (word.some(isForeign)) found.push(...word, SPACE);
    start = at + 1;
  }
  return Uint8Array.from(found);
}

/** Decodes as a stream, because Node otherwise takes Windows-1252 for Latin 1. */
const decodePage = (page: string, bytes: Uint8Array) =>
  new TextDecoder(page).decode(bytes, { stream: true });

/** Whether the encoding must be wrong, because no language has symbols or two scripts within one word. */
const isOdd = (word: string) =>
  /[a-z]/i.test(word)
    ? /[^\p{Script=Latin}’]/u.test(word)
    : word.length > 2 && /\P{L}|\p{Script=Latin}/u.test(word);

/** Extra points for encodings of the person's languages. The detector itself gives up to 100. */
const HINT = 20;

/** Finds the encoding in which the letters of a text make the most sense. */
function codePageOf(bytes: Uint8Array, languages: readonly string[]): string {
  const words = tellingWords(bytes);
  const guesses = analyse(words);
  const spoken = languages.map((language) => language.slice(0, 2).toLowerCase());
  const rated = CODE_PAGES.map(([name, plain, users]) => {
    const odd = decodePage(name, words).split(' ').filter(isOdd).length;
    const guess = guesses.find((one) => one.name === name || one.name === plain)?.confidence ?? 0;
    const isSpoken = users.split(' ').some((language) => spoken.includes(language));
    return { name, odd, score: guess + (isSpoken ? HINT : 0) };
  });
  rated.sort((one, other) => one.odd - other.odd || other.score - one.score);
  return rated[0]!.name;
}

/**
 * Returns the text of a file in any encoding. `languages` are those that the person reads. They
 * decide if the letters fit several encodings.
 */
export function decodeText(bytes: Uint8Array, languages: readonly string[] = []): string {
  const [first, second] = bytes;
  if ((first === 0xff && second === 0xfe) || (first && second === 0))
    return new TextDecoder('utf-16le').decode(bytes);
  if ((first === 0xfe && second === 0xff) || (first === 0 && second))
    return new TextDecoder('utf-16be').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return decodePage(codePageOf(bytes, languages), bytes);
  }
}
