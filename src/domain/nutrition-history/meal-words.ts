import { foldSearchText } from '../search';

const words = (names: string) => new RegExp(`^(${foldSearchText(names)})$`);

/** What people call the usual meals in each language of the app. */
export const MEAL_WORDS = {
  breakfast: words('breakfast|frühstück|desayuno|petit[ -]déjeuner|завтрак'),
  lunch: words('lunch|mittag(essen)?|almuerzo|déjeuner|обед'),
  dinner: words('dinner|supper|tea|abendessen|abendbrot|cena|dîner|souper|ужин'),
  snacks: words('snacks?|zwischenmahlzeit(en)?|merienda|refrigerios?|goûter|collations?|перекусы?'),
};
