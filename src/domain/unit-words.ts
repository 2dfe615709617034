import { foldSearchText } from './search';

/**
 * What people and packets call the units that aren't weights: in each language of the app in the
 * singular, the plural and the cases that are usual beside a number.
 */
const WORDS = {
  serving: ['servings?', 'Portion(en|s)?', '(porci|raci)(ón|ones)', 'порци(я|и|ю|й|ей|ями)'],
  piece: [
    'pieces?|pcs?|pces?',
    'Stücke?[ns]?|Stc?k?',
    'unidad(es)?|unids?|uds?|u|piezas?|pza?s?|trozos?|pedazos?',
    'pièces?|unités?|morceaux?',
    'шт(ук(а|и|е|у|ой|ами)?)?|кус(ок|к(а|у|ом|е|и|ов|ами))|кусоч(ек|к(а|у|ом|е|и|ов|ами))',
  ],
  slice: [
    'slices?',
    '(Brot|Toast|Käse|Wurst)?scheiben?',
    'rebanadas?|lonchas?|rodajas?|tajadas?',
    'tranches?',
    'ломтик(а|у|ом|е|и|ов|ами)?|лом(оть|т(я|ю|ем|е|и|ей|ями))',
  ],
  can: [
    'cans?|tins?',
    'Dosen?|Büchsen?',
    'latas?',
    'canettes?',
    'бан(ок|к(а|и|е|у|ой|ами))|баноч(ек|к(а|и|е|у|ой|ами))',
  ],
  bottle: [
    'bottles?',
    'Flaschen?',
    'botellas?|botellin(es)?',
    'bouteilles?',
    'бутыл(ок|к(а|и|е|у|ой|ами))|бутылоч(ек|к(а|и|е|у|ой|ами))',
  ],
  tub: ['tubs?|containers?', 'Bechern?', 'tarrinas?', 'pots?', 'стаканчик(а|у|ом|е|и|ов|ами)?'],
  bar: ['bars?', 'Riegeln?', 'barritas?', 'barres?', 'батончик(а|у|ом|е|и|ов|ами)?'],
  glass: ['glass(es)?', 'Glas|Gläsern?', 'vasos?', 'verres?', 'стакан(а|у|ом|е|ы|ов|ами)?'],
  cup: ['cups?', 'Tassen?', 'tazas?', 'tasses?', 'чаш(ек|к(а|и|е|у|ой|ами))'],
  tbsp: [
    'tablespoons?|tbsps?|tbl?s',
    'Esslöffeln?|EL',
    'cucharadas?( soperas?)?|cucharas? soperas?|cdas?',
    '(cuillères?|cuillerées?|cuil|c) à s(oupe)?|càs',
    '(столов(ая|ой|ую|ые|ых)|ст) (лож(ек|к(а|и|у|ой))|л)',
  ],
  tsp: [
    'teaspoons?|tsps?',
    'Teelöffeln?|TL|Kaffeelöffeln?|KL',
    'cucharaditas?|cucharillas?|cucharadas? de (té|café)|cdtas?|cditas?',
    '(cuillères?|cuillerées?|cuil|c) à (c(afé)?|thé)|càc',
    '(чайн(ая|ой|ую|ые|ых)|ч) (лож(ек|к(а|и|у|ой))|л)',
  ],
};
const UNITS = Object.entries(WORDS).map(
  ([unit, words]) => [unit, new RegExp(`^(${foldSearchText(words.join('|'))})$`)] as const,
);

/** Returns the unit that a word means: `slice` for "Scheiben" and `tbsp` for "ст. л.". */
export function unitOfWord(word: string): string | undefined {
  const plain = foldSearchText(word)
    .replace(/[\s.-]+/g, ' ')
    .trim();
  return UNITS.find(([, words]) => words.test(plain))?.[0];
}
