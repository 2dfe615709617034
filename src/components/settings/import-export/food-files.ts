import {
  foodImportCsvTemplate,
  foodImportJsonTemplate,
  parseFoodsCsv,
  parseFoodsJson,
} from '@/domain/food-import';

/** What a list of foods can be written in. */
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
