import type { DateKey, NutritionMap } from '../records';
import { foldSearchText } from '../search';
import { weekdayCalled } from './weekdays';

const oneOf = (words: readonly string[]) => new RegExp(`^(${foldSearchText(words.join('|'))})$`);

const SUM = oneOf([
  '(sub)?totals?|sums?|[Σ∑]|average|avg|mean|goal|target|remaining|left|balance|budget',
  '(Tages|Wochen|Monats|Zwischen|Gesamt)?(summe|total|gesamt|(durch)?schnitt|ziel|bilanz|bedarf)',
  '(ins)?gesamt|(Gesamt|Tages|Rest)(kalorien|energie)|Kalorien(ziel|bedarf|bilanz)|Ø|Mittelwert|übrig|verbleibend',
  'total(es)?|suma|promedio|media|objetivo|restantes?|restan|quedan?|saldo',
  'totaux|somme|moyenne|objectif|bilan|solde|cumul',
  'итоги?|итого|всего|сумма|средне[ем]|цель|норма|осталось|остаток|баланс',
]);
/** What may stand beside such a word: "Summe Montag", "Total del día", "Итого за 2 января". */
const BESIDE = oneOf([
  'sub|grand|for|of|on|the|this|per|day|daily|week|weekly|todays?|s|so|far|running|energy|calories?|cals?|kcal|intake|eaten',
  'breakfast|lunch|dinner|supper|snacks?|meals?',
  'am|pro|des|der|für|noch|Tag(es)?|Woche|heute|bisher|Kalorien|Frühstück|Mittag(essen)?|Abend(essen|brot)?',
  'de|del|la|el|me|por|en|general|día|diari[oa]|semana|semanal|hoy|calorías|desayuno|almuerzo|comida|merienda|cena',
  'sous|général|du|des|le|les|l|d|par|pour|jour(née)?|journali(er|ère)s?|quotidien(ne)?|semaine|aujourd|hui|repas',
  'petit|déjeuner|dîner|souper|goûter|collation|matin|midi|soir',
  'за|в|на|по|общ(ая|ее|ии)|(дневн|суточн)ая|день|дн[яю]|сутки|недел[юи]|сегодня|калори[ий]|ккал|завтрака?|обеда?|ужина?|перекусы?',
  '\\d+(st|nd|rd|th|er)?',
  'jan(uary)?|feb(ruary)?|mar(ch)?|apr(il)?|may|june?|july?|aug(ust)?|sept?(ember)?|oct(ober)?',
  'nov(ember)?|dec(ember)?|januar|februar|märz|mrz|mai|juni|juli|okt(ober)?|dez(ember)?',
  'enero|febrero|marzo|abril|mayo|junio|julio|agosto|septiembre|octubre|noviembre|diciembre|ene|abr|ago|dic',
  'janv(ier)?|févr(ier)?|mars|avr(il)?|juin|juil(let)?|août|septembre|octobre|novembre|décembre',
  '(январ|феврал|апрел|июн|июл|сентябр|октябр|ноябр|декабр)[ья]|марта?|ма[йя]|августа?',
  'янв|фев|апр|авг|сент?|окт|ноя|дек',
]);
/** Sums without such a word, as "За день". What is a "Rest" or "restant" beside a meal may be left-overs. */
const WHOLE = oneOf([
  '(per|for the|whole) day|(pro|am|ganzer) Tag|(por|al|en el) día',
  '(par|pour la|sur la) jour(née)?|(за|в|на) (весь )?(день|сутки)|за (завтрак|обед|ужин)',
  '((kilo)?calories|kcal)? ?restante?s?|reste?',
]);

/**
 * Whether a line adds up others or compares them with a goal, as "Total del día" does, but not "Total
 * yogurt".
 */
export function isSumName(name: string): boolean {
  const words = foldSearchText(name).match(/[\p{L}\d∑%]+/gu) ?? [];
  const others = words.filter((word) => !SUM.test(word));
  const isPlain = others.every((word) => BESIDE.test(word) || weekdayCalled(word) >= 0);
  return (isPlain && others.length < words.length) || WHOLE.test(words.join(' '));
}

/** Foods are sold under these names, too. */
export const isBrand = (name: string) => /^(total|balance)$/i.test(name);

/** Adds up the energy of each day and each meal, as the lines with sums do. */
export function energySums() {
  let [day, meal] = ['', ''];
  let [ofDay, ofMeal] = [0, 0];
  return {
    add(item: { date: DateKey; meal: string; nutrition: NutritionMap }): void {
      const energy = Number(item.nutrition.calories);
      ofMeal = (item.date === day && item.meal === meal ? ofMeal : 0) + energy;
      ofDay = (item.date === day ? ofDay : 0) + energy;
      [day, meal] = [item.date, item.meal];
    },
    /** Whether an energy is the sum of the last day or meal. */
    includes: (energy: number) =>
      [ofDay, ofMeal].some((sum) => sum > 0 && Math.abs(energy - sum) <= 0.01 * sum),
  };
}
