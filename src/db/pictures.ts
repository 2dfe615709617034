import { fromJson } from '@/domain/wire';
import { always, read, transaction, type Current, type Reader } from './connection';
import { forgetFoods } from './foods';
import { getMetaIn, setMetaIn } from './meta';

/** The columns that contain addresses of pictures. */
const SHOWN = { foods: ['img_url'], meals: ['img_url', 'items'], diary: ['items'] };
const tables = Object.entries(SHOWN).map(([table, columns]) => ({
  table,
  columns,
  text: columns.map((column) => `coalesce(${column}, '')`).join(' || char(10) || '),
}));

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

/** Returns the pictures that have to be sent, the next one first. */
export const dbLatePictures = (): Promise<Copies> => read(lateIn);

/** Notes that these pictures come later, after all others. */
export const dbPostponePictures = (copies: Copies, current: Current = always) =>
  editLate((late) => {
    const others = Object.entries(late).filter(([address]) => !(address in copies));
    return { ...Object.fromEntries(others), ...copies };
  }, current);
export const dbPictureCame = (address: string, current: Current = always) =>
  editLate(({ [address]: _sent, ...late }) => late, current);
