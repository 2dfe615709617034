const VOWEL = '[aeiouyäöüàâéèêëîïôûùáíóúаеёиоуыэюя]';
const CONSONANT = `(?!${VOWEL})[\\p{L}]`;
/**
 * The beginnings of second syllables in German words: "Ein-stellungen", "Über-springen",
 * "Mög-lichkeit".
 */
const HALF = 'st(?=ell|off|ück|ütz)|spr|l(?=ich)';
/**
 * The beginning of a syllable. Consonants that are spoken together aren't separated: "Paramè-tres",
 * "Ent-wick-lung". In words such as "Abendessen" no consonant is moved to "essen".
 */
const ONSET = `(?:${HALF}|sch[lmnrw]?|[cpt]h|ck|(?<!c)[bcdfgkptvбвгдкпт][lrлр](?!ich)|qu|${CONSONANT}[ьъ]?(?!essen))`;
const SYLLABLE = new RegExp(`(${VOWEL}(?:${CONSONANT})*?)(${ONSET})(?=${VOWEL})`, 'giu');

/** Words that are long enough to be broken. Cyrillic letters are wider, so shorter words count there. */
const LONG = /\p{L}{8,}|\p{Script=Cyrillic}{7,}/gu;

/**
 * Marks the places where long words may be broken, because browsers know them only for few
 * languages. One or two letters are never left alone.
 */
export const hyphenated = (text: string): string =>
  text.replace(LONG, (word) =>
    word.replace(SYLLABLE, (match, end: string, start: string, place: number) => {
      const at = place + end.length;
      return at > 2 && word.length - at > 2 ? `${end}\u00AD${start}` : match;
    }),
  );
