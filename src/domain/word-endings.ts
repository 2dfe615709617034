import type { FoodDraft } from './records';
import { foldSearchText } from './search';

/*
 * Finds a word again that has another ending because it is counted, as in "two eggs" and "200 г
 * творога". Both endings have to belong to the same declension. If any ending could differ, "pear"
 * would be "peas", and "печенье" (biscuits) "печень" (liver).
 */

interface Language {
  /** Finds the noun that says what a food is: "drink" in "Almond drink", but "Zumo" in "Zumo de naranja". */
  head: RegExp;
  /** The declensions: how the part that stays may end, a hyphen, and the endings. */
  endings: readonly RegExp[];
}

/** Everything is compared without accents. */
const language = (head: string, ...endings: string[]): Language => ({
  head: new RegExp(foldSearchText(head)),
  endings: endings.map((one) => new RegExp(`${foldSearchText(one)}$`)),
});

const LANGUAGES: Record<string, Language> = {
  en: language(
    '([^ ]+)(?= (?:with|of|in|and|for|on) |$)',
    '.[^s]-s?', // egg, eggs
    '(s|x|z|ch|sh|o)-(es)?', // radish, radishes
    '-(y|ies)', // berry, berries
    '-(fe?|ves)', // loaf, loaves
  ),
  de: language(
    '^(?:(?:bio|frische?[rs]?|gekochte?[rs]?|große?[rs]?|kleine?[rs]?)[ -])*([^ ]+)',
    '(ei|blatt|huhn)-(ern?)?', // Ei, Eier; but not "Butt", "Butter"
    '^(?!küche).+e-n?', // Banane, Bananen; but not "Küche", "Kuchen"
    'e[lr]-n?', // Apfel, Äpfel, Äpfeln
    '^(?!kirsch|beer|rind).{2,}[^e]-(s?e|es)?', // Nuss, Nüsse; but not "Kirsch", "Kirsche"
    '...[^s]-s?', // Kiwi, Kiwis; but not "Ei", "Eis"
  ),
  es: language(
    '^([^ ]+)',
    '^(?!pasta).{2,}[aeiou]-s?', // huevo, huevos; but "pastas" are biscuits
    '.[^aeiousz]-(es)?', // limón, limones
    '-(z|ces)', // nuez, nueces
  ),
  fr: language(
    '^([^ ]+)',
    '^(?!pâte).+[^sxz]-[sx]?', // œuf, œufs; but "pâte" is dough, and "pâtes" are pasta
  ),
  ru: language(
    '^(?:[^ ]+(?:ый|ий|ой|ая|яя|ое|ее|ые|ие) )*([^ ]+)',
    '..[^аеиоуыюяь]-(о|а|у|ом|е|ам|ами|ах)?', // молоко, молока; яйцо, яиц
    '^яблок-(о|и)',
    '^(?!моло).+[^аеиоуыюяь]-(а|у|ом|ой|ем|ей|е|ы|и|ов|ам|ами|ах)?', // сыр, сыра; каша, кашу
    '..-(ь|й|я|ю|ем|е|и|ей|ев|ям|ями|ях|ью)', // соль, соли; чай, чая
    '-(ье|ья|ью|ьем|ьи|ьей|ий)', // печенье, печений
    '-(ец|ц(а|у|ом|ем|е|ы|ов|ев|ам|ами|ах))', // огурец, огурца
    '^(?!моло)..+-([ое]к|к(а|у|ом|ой|е|и|ов|ам|ами|ах))', // сосиска, сосисок
    '-(ый|ий|ой|ого|его|ому|ему|ым|им|ом|ем|ая|яя|ую|юю|ое|ее|ые|ие|ых|их|ыми|ими)', // ржаной, ржаного
  ),
};

/** No ending is longer than this. */
const LONGEST = 4;

function isForm(one: string, other: string, { endings }: Language): boolean {
  let same = 0;
  while (same < one.length && one[same] === other[same]) same += 1;
  const parted = (word: string, at: number) => `${word.slice(0, at)}-${word.slice(at)}`;
  for (let at = same; at > 0 && Math.max(one.length, other.length) - at <= LONGEST; at -= 1)
    if (endings.some((form) => form.test(parted(one, at)) && form.test(parted(other, at))))
      return true;
  return false;
}

const languageOf = (code: string) => LANGUAGES[code] ?? LANGUAGES.en!;

/** Whether two words are forms of the same noun. Without a language, any may be the one. */
export const isSameWord = (one: string, other: string, language?: string): boolean =>
  one.toLowerCase() === other.toLowerCase() ||
  (language ? [languageOf(language)] : Object.values(LANGUAGES)).some((known) =>
    isForm(foldSearchText(one), foldSearchText(other), known),
  );

/** Returns the main noun of a food's name. What follows a comma, a bracket or a number isn't read. */
const headOf = (name: string, language: string) =>
  languageOf(language).head.exec(foldSearchText(name.split(/\s*[,;:(–—/]|\s\d/)[0]).trim())?.[1];

/**
 * Whether a food has all these words in its name or brand, with any ending. One of them has to be what
 * the food is, because "almonds" aren't an almond drink.
 */
export function isCalled(
  { name, brand }: Pick<FoodDraft, 'name' | 'brand'>,
  words: readonly string[],
  language: string,
): boolean {
  const own = `${name} ${brand ?? ''}`.split(/[\s,;:()/]+/);
  const head = headOf(name, language);
  return (
    words.every((word) => own.some((one) => isSameWord(word, one, language))) &&
    words.some((word) => head && isSameWord(word, head, language))
  );
}
