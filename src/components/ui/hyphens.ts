const VOWEL = '[aeiouyäöüàâéèêëîïôûùáíóúаеёиоуыэюя]';
const CONSONANT = `(?!${VOWEL})[\\p{L}]`;
/** Consonants that are spoken together stay together: "Paramè-tres". */
const ONSET = `(?:[bcdfgkptvбвгдкпт][lrлр]|qu|${CONSONANT}[ьъ]?)`;
const SYLLABLE = new RegExp(`(${VOWEL}(?:${CONSONANT})*?)(${ONSET})(?=${VOWEL})`, 'giu');

/**
 * Says where a long word may be broken, since browsers know that for few languages. A syllable of one
 * or two letters stays with its neighbour.
 */
export const hyphenated = (text: string): string =>
  text.replace(SYLLABLE, (match, end: string, start: string, place: number) => {
    const at = place + end.length;
    const before = /\p{L}*$/u.exec(text.slice(0, at))![0].length;
    const after = /^\p{L}*/u.exec(text.slice(at))![0].length;
    return before > 2 && after > 2 ? `${end}\u00AD${start}` : match;
  });
