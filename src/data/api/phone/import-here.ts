import type { Exported } from '@/db';
import type { Importable } from '../contract';
import { addressOf } from '../import';
import { portable } from '../pictures';
import { keepPicture } from './picture';
import { restoreLists } from './restore';

/** Turns a picture that a record contains as text into a file on this phone. */
async function bring<Row extends { imgUrl?: string | null }>(row: Row): Promise<Row> {
  const isInFile = row.imgUrl?.startsWith('data:');
  return portable(isInFile ? { ...row, imgUrl: await addressOf(row.imgUrl!, keepPicture) } : row);
}

/** Imports records on a phone alone. */
export function importHere({ foodList, ...content }: Importable) {
  const listed = (rows?: object[]) => (rows ?? []) as Exported[];
  const lists = {
    foods: listed(foodList),
    meals: listed(content.meals),
    recipes: listed(content.recipes),
    diary: listed(content.diary),
    activity: listed(content.activity),
    fasts: listed(content.fasts),
    wellness: [],
    workouts: [],
  };
  return restoreLists(
    lists,
    {},
    {
      isIn: ({ imgUrl }) => !!imgUrl,
      bring,
      bringAll: async (rows) => rows,
    },
  );
}
