import type { TextKey } from '../text-key';

/** The titles that each column may have, in lower case and without a unit. */
export interface Columns {
  date: string[];
  name: string[];
  meal?: string[];
  brand?: string[];
  /** The amount, such as "1.50", or "1.50 cup" with its unit. Beside a size it counts servings. */
  quantity?: string[];
  /** The size of one serving. Without another amount it is the amount. */
  size?: string[];
  /** The amount if there is nothing better. */
  weight?: string[];
  unit?: string[];
  /** How many servings were eaten. */
  servings?: string[];
  time?: string[];
  notes?: string[];
  /** The column that marks deleted lines. */
  deleted?: string[];
}

export interface HistorySource {
  columns: Columns;
  /** Whether people type such a table, so that its numbers are written as their language has it. */
  isTyped?: true;
  /**
   * Whether dates such as 3/5/2026 begin with the month. If it is missing, the person's settings
   * decide.
   */
  monthFirst?: true;
  /** For exports with meals but no foods. Each entry is named after its meal, and gets this brand. */
  brand?: string;
  /** Nutrients whose values are percentages of a daily value. */
  percentages?: readonly string[];
  /**
   * The message for a file that contains only the totals of days, which many people export first.
   * It names the right export.
   */
  onlyTotals?: TextKey;
}

/** The other trackers whose exports can be read. */
export const HISTORY_SOURCES = {
  // People write the titles of their own spreadsheet in their own language. The surest ones come
  // first: in "Gewicht; Menge" the amount is the second.
  spreadsheet: {
    isTyped: true,
    columns: {
      date: [
        ...['date', 'datum', 'fecha', 'дата'],
        ...['day', 'tag', 'día', 'jour', 'день', 'when', 'wann', 'когда'],
      ],
      name: [
        ...[
          'name',
          'food name',
          'food',
          'foods',
          'food item',
          'item name',
          'item',
          'items',
          'dish',
        ],
        ...['product', 'recipe', 'menu', 'what i ate', 'what i had', 'i ate', 'what'],
        ...['description', 'ingredient', 'ingredients', 'food & drink'],
        ...['lebensmittel', 'nahrungsmittel', 'gericht', 'speise', 'speisen', 'produkt', 'artikel'],
        ...['essen', 'rezept', 'menü', 'bezeichnung', 'was', 'was gab es', 'beschreibung'],
        ...['zutat', 'zutaten', 'gegessen'],
        ...['alimento', 'alimentos', 'plato', 'platos', 'platillo', 'producto', 'receta', 'menú'],
        ...['qué', 'qué comí', 'qué he comido', 'lo que comí', 'descripción', 'ingredientes'],
        ...['nom', 'aliment', 'aliments', 'plat', 'plats', 'produit', 'produits', 'recette'],
        ...[
          'nourriture',
          'aliments consommés',
          "ce que j'ai mangé",
          'quoi',
          'désignation',
          'ingrédients',
        ],
        ...['название', 'наименование', 'продукт', 'продукты', 'блюдо', 'еда', 'название блюда'],
        ...['название продукта', 'наименование продукта', 'что', 'что ел', 'что ела', 'что съел'],
        ...['что съела', 'рецепт', 'меню', 'ингредиенты'],
        ...['drink', 'getränk', 'bebida', 'boisson', 'напиток'],
        // In French it is a number.
        'nombre',
      ],
      meal: [
        ...[
          'meal type',
          'time of day',
          'type of meal',
          'tageszeit',
          'momento',
          'tipo de comida',
          'tiempo de comida',
          'moment',
        ],
        ...['meal', 'mahlzeit', 'comida', 'repas', 'приём пищи', 'приём'],
      ],
      brand: [
        ...['brand', 'brand name', 'marke', 'marca', 'marque', 'бренд', 'марка'],
        ...['manufacturer', 'hersteller', 'fabricante', 'производитель'],
      ],
      quantity: [
        ...['quantity', 'amount', 'qty', 'how much', 'menge', 'anzahl', 'wie viel', 'wieviel'],
        ...['cantidad', 'cuánto', 'quantité', 'qté', 'количество', 'кол-во', 'сколько', 'объём'],
        ...['no.', 'nr.', 'nb', 'nbre', 'nombre', 'number', 'count', 'число', 'шт'],
        ...['#', 'how many', 'wie viele', 'número', 'cuántos', 'combien'],
      ],
      size: [
        ...['serving size', 'portion size', 'serving', 'portionsgröße', 'größe der portion'],
        ...['tamaño de la porción', 'tamaño de la ración', 'tamaño de porción'],
        ...['taille de la portion', 'taille de portion', 'poids de la portion'],
        ...['вес порции', 'размер порции', 'portion', 'ración', 'porción', 'порция'],
      ],
      weight: ['weight', 'gewicht', 'peso', 'poids', 'вес', 'масса', 'size'],
      unit: [
        ...['unit', 'units', 'measure', 'einheit', 'einheiten', 'maßeinheit', 'unidad', 'unidades'],
        ...['unité', 'единица', 'единицы', 'единица измерения', 'ед. изм.', 'ед.'],
      ],
      servings: [
        ...['servings', 'number of servings', 'no. of servings', 'serving qty', 'serving quantity'],
        ...['# of servings', '# servings', 'how many servings', 'number of portions'],
        ...['portionen', 'anzahl portionen', 'anzahl der portionen', 'portionenanzahl'],
        ...['raciones', 'número de raciones', 'nº de raciones', 'nº raciones'],
        ...['porciones', 'número de porciones', 'nº de porciones', 'nº porciones'],
        ...['portions', 'nombre de portions', 'nb portions', 'nb de portions', 'nº de portions'],
        ...['порции', 'порций', 'количество порций', 'кол-во порций', 'число порций'],
      ],
      time: ['time', 'uhrzeit', 'zeit', 'hora', 'heure', 'время'],
      notes: [
        ...['notes', 'note', 'comments', 'comment', 'remarks', 'notizen', 'notiz', 'bemerkung'],
        ...['bemerkungen', 'kommentar', 'anmerkung', 'anmerkungen', 'notas', 'nota', 'comentario'],
        ...['comentarios', 'observaciones', 'remarque', 'remarques', 'commentaire', 'заметки'],
        ...['заметка', 'комментарий', 'комментарии', 'примечание', 'примечания'],
      ],
    },
  },
  cronometer: {
    columns: {
      date: ['day', 'date'],
      name: ['food name'],
      meal: ['group'],
      quantity: ['amount'],
      time: ['time'],
    },
    brand: 'Cronometer',
    onlyTotals: 'settings_nutrition_import.sources.cronometer_only_totals',
  },
  loseit: {
    columns: {
      date: ['date'],
      name: ['name'],
      meal: ['type', 'meal'],
      quantity: ['quantity'],
      unit: ['units'],
      deleted: ['deleted'],
    },
    monthFirst: true,
  },
  mfp: {
    columns: { date: ['date'], name: [], meal: ['meal'], notes: ['note'] },
    brand: 'MyFitnessPal',
    percentages: ['vitamin-a', 'vitamin-c', 'calcium', 'iron'],
  },
} satisfies Record<string, HistorySource>;

export type HistorySourceId = keyof typeof HISTORY_SOURCES;

export const isHistorySource = (id: unknown): id is HistorySourceId =>
  typeof id === 'string' && Object.hasOwn(HISTORY_SOURCES, id);
