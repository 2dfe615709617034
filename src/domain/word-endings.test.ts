/*
 * Checks for five languages which words `isSameWord` joins and which it keeps apart. `PAIRS` holds
 * two texts per language, `read` splits them into pairs, and one parameterised test runs both
 * through the matcher. Forms with a changed vowel, such as Huhn and Hühner, have to match, whereas
 * a shared beginning, as in Butt and Butter, isn't enough.
 */
import { expect, test } from 'vitest';
import { isSameWord } from './word-endings';

/** Words that find each other, and words that look alike but are other foods. */
const PAIRS: Record<string, [same: string, other: string]> = {
  en: [
    `egg eggs, berry berries, tomato tomatoes, loaf loaves, radish radishes, cookie cookies,
     peach peaches, pea peas, olive olives, pie pies`,
    `pear pea, pear peas, beer bee, beer bees, pasta paste, butter butt, chicken chick, plum plume,
     ham hamburger, fig figure, lime limeade, corn cornet, cod code, oat goat`,
  ],
  de: [
    `Ei Eier, Ei Eiern, Spiegelei Spiegeleier, Banane Bananen, Apfel Äpfel, Apfel Äpfeln, Nuss Nüsse,
     Brot Brote, Wurst Würste, Kiwi Kiwis, Kartoffel Kartoffeln, Keks Kekse, Kürbis Kürbisse, Huhn Hühner`,
    `Ei Eis, Eier Eis, Ei Eiweiß, Butt Butter, Küche Kuchen, Kirsch Kirsche, Beer Beere, Mai Mais,
     Pasta Paste, Brot Brötchen, Käse Kasseler, Birne Bier, Limone Limonade, Rind Rinde`,
  ],
  es: [
    `huevo huevos, fresa fresas, pan panes, limón limones, nuez nueces, tomate tomates, yogur yogures`,
    `col cola, coles cola, pasta pastas, pasta pastel, pera perejil, sal salsa, papa papaya,
     mora morcilla, pan pana, ajo ajonjolí, pavo pavía`,
  ],
  fr: [
    'œuf œufs, pomme pommes, gâteau gâteaux, crêpe crêpes, chou choux',
    `pâte pâtes, pâte pâté, pois poisson, poire poireau, pain pin, riz ris, thé thon, lait laitue,
     mûre mur, tarte tart`,
  ],
  ru: [
    `хлеб хлеба, творог творога, сыр сыра, молоко молока, яйцо яйца, яйцо яиц, яблоко яблоки,
     яблоко яблок, банан бананов, каша каши, каша кашу, гречка гречки, картофель картофеля, соль соли,
     чай чая, огурец огурца, сосиска сосисок, печенье печений, мёд мёда, крем крема, блин блинов,
     пельмени пельменей, макароны макарон, котлета котлет, сливки сливок, ржаной ржаного, борщ борща`,
    `печень печенье, печень печений, слива сливки, слив сливок, молока молоки, сыр сырок, рис ирис,
     соль соя, соли сои, лимон лимонад, масло маслины, сало салат, сало салями, мука мускат,
     перец персик, хлеб хлебцы, вино виноград, творог творожок, банан банка, мёд медь, мак макароны`,
  ],
};
/**
 * Splits at commas, then at white space, so `pan panes, nuez nueces` gives [pan, panes] and [nuez,
 * nueces]. Without trimming, the space or line break after a comma would put an empty word first.
 */
const read = (pairs: string) =>
  pairs.split(',').map((pair) => pair.trim().split(/\s+/) as [string, string]);

test.each(Object.entries(PAIRS))('forms of a word in "%s"', (language, [same, other]) => {
  // Keeps a pair only if it matches in both orders, so the first list also proves that the order
  // of the words doesn't matter.
  const found = (pairs: string) =>
    read(pairs).filter(
      (pair) => isSameWord(...pair, language) && isSameWord(pair[1], pair[0], language),
    );
  // Comparing whole lists shows which pairs are missing, not just how many.
  expect(found(same)).toEqual(read(same));
  expect(found(other)).toEqual([]);
});
