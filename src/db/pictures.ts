import { phonePicturesIn } from '@/domain/item-image';
import { fromJson } from '@/domain/wire';
import { always, read, transaction, type Current, type Reader } from './connection';
import { forgetFoods } from './foods';
import { getMetaIn, setMetaIn } from './meta';
import { readParts } from './rows';

/** The columns that contain addresses of pictures. */
const SHOWN = { foods: ['img_url'], meals: ['img_url', 'items'], diary: ['items'] };
const tables = Object.entries(SHOWN).map(([table, columns]) => ({
  table,
  columns,
  text: columns.map((column) => `coalesce(${column}, '')`).join(' || char(10) || '),
}));

/**
 * Returns the addresses of pictures that weren't uploaded yet. Days contain the whole address of a
 * file, which ends like that in foods. So the longest come first, and each is replaced as a whole.
 */
export const dbUnsentPictures = (): Promise<string[]> =>
  read(async (sql) => {
    const found = new Set<string>();
    for (const { table, columns, text } of tables)
      for await (const rows of readParts<{ shown: string }>(sql, {
        table,
        columns: `${text} AS shown`,
        long: columns,
        where: `sync_status = 'pending' AND instr(${text}, '/uploads/img_') > 0`,
      }))
        for (const picture of phonePicturesIn(rows)) found.add(picture);
    return [...found].sort((one, other) => other.length - one.length);
  });

const inList = (table: string) =>
  `SELECT shown.value FROM ${table}, json_tree(iif(json_valid(items), items, '[]')) AS shown
   WHERE sync_status = 'pending' AND deleted_at IS NULL AND instr(items, '"/uploads/') > 0
     AND shown.key IN ('imgUrl', 'img_url')`;

/**
 * Returns the addresses of pictures on a server, in rows that wait to be sent. The current server
 * may not have these pictures.
 */
export const dbUnsentUploads = (): Promise<string[]> =>
  read(async (sql) => {
    const rows = await sql.query<{ address: string }>(
      `SELECT address FROM
         (SELECT img_url AS address FROM foods WHERE sync_status = 'pending' AND deleted_at IS NULL
          UNION SELECT img_url FROM meals WHERE sync_status = 'pending' AND deleted_at IS NULL
          UNION ${inList('meals')}
          UNION ${inList('diary')})
       WHERE address GLOB '/uploads/*' AND address NOT GLOB '/uploads/img_*'`,
    );
    return rows.map(({ address }) => address);
  });

/**
 * Returns the addresses of all pictures in foods, meals and days, without those that are stored as
 * text.
 */
export const dbShownPictures = (): Promise<string[]> =>
  read(async (sql) => {
    const rows = await sql.query<{ address: string }>(
      `SELECT img_url AS address FROM foods WHERE deleted_at IS NULL AND img_url GLOB '[/h]*'
       UNION SELECT img_url FROM meals WHERE deleted_at IS NULL AND img_url GLOB '[/h]*'
       UNION SELECT address FROM
         (SELECT iif(item.type = 'object',
            coalesce(nullif(item.value ->> 'imgUrl', ''), item.value ->> 'img_url'), NULL) AS address
          FROM diary, json_each(iif(json_valid(items), items, '[]')) AS item
          WHERE deleted_at IS NULL AND instr(items, '"img') > 0)
         WHERE address GLOB '[/h]*'`,
    );
    return rows.map(({ address }) => address);
  });

/** Replaces a picture's address everywhere. */
export const dbMovePicture = (from: string, to: string, current: Current = always) =>
  transaction(async (sql) => {
    if (!current()) return;
    forgetFoods();
    await sql.runAll(
      tables.map(({ table, columns, text }) => ({
        statement: `UPDATE ${table} SET
          ${columns.map((column) => `${column} = replace(${column}, ?1, ?2)`).join(', ')}
          WHERE instr(${text}, ?1) > 0`,
        values: [from, to],
      })),
    );
  });

/** The addresses of pictures, each with the path of this phone's copy. */
type Copies = Record<string, string>;

/**
 * The key under which the phone stores the pictures that its server still lacks, although it may
 * have the records that show them.
 */
const LATE = 'late_pictures';
const lateIn = async (sql: Reader) => fromJson<Copies>(await getMetaIn(sql, LATE), {});
const editLate = (edit: (late: Copies) => Copies, current: Current) =>
  transaction(async (sql) => {
    if (current()) await setMetaIn(sql, LATE, JSON.stringify(edit(await lateIn(sql))));
  });

/** Returns the pictures that have to be sent although their records aren't waiting. */
export const dbLatePictures = (): Promise<Copies> => read(lateIn);

/** Notes that a picture comes later, after all others. */
export const dbPostponePicture = (address: string, path: string, current: Current = always) =>
  editLate(({ [address]: _before, ...late }) => ({ ...late, [address]: path }), current);
export const dbPictureCame = (address: string, current: Current = always) =>
  editLate(({ [address]: _sent, ...late }) => late, current);
