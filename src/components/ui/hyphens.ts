const VOWEL = '[aeiouyäöüàâéèêëîïôûùáíóúаеёиоуыэюя]';
const CONSONANT = `(?!${VOWEL})[\\p{L}]`;
/** How second halves of German words begin: "Ein-stellungen", "Über-springen", "Mög-lichkeit". */
const HALF = 'st(?=ell|off|ück|ütz)|spr|l(?=ich)';
/**
 * Consonants that are spoken together stay together: "Paramè-tres", "Ent-wick-lung". A meal keeps its "essen".
 */
const ONSET = `(?:${HALF}|sch[lmnrw]?|[cpt]h|ck|(?<!c)[bcdfgkptvбвгдкпт][lrлр](?!ich)|qu|${CONSONANT}[ьъ]?(?!essen))`;
const SYLLABLE = new RegExp(`(${VOWEL}(?:${CONSONANT})*?)(${ONSET})(?=${VOWEL})`, 'giu');

/** A shorter word always has room. Cyrillic letters are wider. */
const LONG = /\p{L}{8,}|\p{Script=Cyrillic}{7,}/gu;

/**
 * Says where long words may be broken, since browsers know that for few languages. A syllable of one or
 * two letters stays with its neighbour.
 */
export const hyphenated = (text: string): string =>
  text.replace(LONG, (word) =>
    word.replace(SYLLABLE, (match, end: string, start: string, place: number) => {
      const at = place + end.length;
      return at > 2 && word.length - at > 2 ? `${end}\u00AD${start}` : match;
    }),
  );
