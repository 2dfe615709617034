import { foldSearchText } from '../search';
import { weekdayCalled } from './weekdays';

const oneOf = (words: readonly string[]) => new RegExp(`^(${foldSearchText(words.join('|'))})$`);

const SUM = oneOf([
  '(sub)?total|sums?|Σ|average|avg|mean|goal|target|remaining',
  '(Tages|Wochen|Zwischen|Gesamt)?(summe|total|gesamt|(durch)?schnitt|ziel)|(ins)?gesamt(kalorien)?|Ø|Mittelwert|übrig',
  'total(es)?|suma|promedio|media|objetivo|restantes?|somme|moyenne',
  'итого|всего|сумма|средне[ем]|цель|норма|осталось|остаток',
]);
/** What may stand beside such a word: "Summe Montag", "Total del día", "Итого за неделю". */
const BESIDE = oneOf([
  'grand|for|of|the|per|day|daily|week|weekly|today|running|energy|calories|kcal|eaten',
  'breakfast|lunch|dinner|snacks?',
  'am|pro|des|Tag(es)?|Woche|heute|Kalorien|Frühstück|Mittag(essen)?|Abend(essen|brot)?',
  'de|del|la|el|por|día|diari[oa]|semana|semanal|hoy|calorías|desayuno|almuerzo|comida|merienda|cena',
  'за|в|на|день|дня|недел[юи]|сегодня|калори[ий]|ккал|завтрак|обед|ужин|перекусы?',
  '\\d+',
]);

/**
 * Whether a line adds up others or compares them with a goal, as "Total del día" does, but not "Total
 * yogurt".
 */
export function isSumName(name: string): boolean {
  const words = foldSearchText(name).match(/[\p{L}\d]+/gu) ?? [];
  const others = words.filter((word) => !SUM.test(word));
  return (
    others.length < words.length &&
    others.every((word) => BESIDE.test(word) || weekdayCalled(word) >= 0)
  );
}
