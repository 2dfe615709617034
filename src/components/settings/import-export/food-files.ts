import {
  foodImportCsvTemplate,
  foodImportJsonTemplate,
  parseFoodsCsv,
  parseFoodsJson,
} from '@/domain/food-import';

/** The formats in which a list of foods can be imported. */
export const FOOD_FILES = [
  {
    label: 'JSON',
    accept: '.json,application/json',
    parse: parseFoodsJson,
    template: foodImportJsonTemplate,
    type: 'application/json',
  },
  {
    label: 'CSV',
    accept: '.csv,text/csv',
    parse: parseFoodsCsv,
    template: foodImportCsvTemplate,
    type: 'text/csv',
  },
] as const;
