/*
 * Makes ten years of diary days, foods and readings by calculation from an index, without chance,
 * so every run gets the same data. `foods` and `readings` give plain rows, and `fillWithTenYears`
 * adapts them to the phone's columns and writes them with the days into a database file.
 */
import { DatabaseSync } from '@photostructure/sqlite';
import { schema } from '@/db/schema';
import { addDays } from '@/domain/dates';
import type { DateKey, DiaryItem } from '@/domain/records';

/** The data of a person who has logged every meal for ten years. */
export const DAYS = 3650;
export const FOODS = 20_000;
export const READINGS = 100_000;
const ITEMS = 12;

const LAST: DateKey = '2026-12-31';
export const dayAgo = (days: number): DateKey => addDays(LAST, -days);

const list = <Row>(length: number, row: (index: number) => Row) =>
  Array.from({ length }, (_, index) => row(index));
const kinds = 'oats bread milk yoghurt cheese apple rice pasta lentils salmon tofu soup'.split(' ');
const makers = 'Fjord Dairy,Mill & Stone,Cordillera,Green Valley,Northern Catch'.split(',');

/** Foods in the form in which a server sends them. */
export const foods = () =>
  list(FOODS, (index) => {
    // Runs from 40 to 539 and then starts again. Food 201, for example, has 240 calories, 8 fat,
    // 30 carbohydrates and 12 proteins.
    const energy = 40 + (index % 500);
    return {
      id: index + 1,
      name: `${kinds[index % kinds.length]} no. ${index}`,
      brand: makers[index % makers.length]!,
      nutrition: {
        calories: energy,
        fat: energy / 30,
        carbohydrates: energy / 8,
        proteins: energy / 20,
        'saturated-fat': 1.2,
        sugars: 3.1,
        fiber: 2.4,
        salt: 0.5,
        sodium: 0.2,
        calcium: 0.1,
      },
      portion: 100,
      unit: 'g',
      category: kinds[index % kinds.length]!,
      barcode: String(4_000_000_000_000 + index),
      updated_at: '2026-12-31T12:00:00.000+00:00',
    };
  });

export const days = () =>
  list(DAYS, (ago) => {
    const date = dayAgo(ago);
    const items = list(ITEMS, (place): DiaryItem => {
      // Goes through the foods in turn: the last day has 1 to 12, the day before 13 to 24. After
      // 20,000 it starts again at 1. The name below uses `id - 1`, because `foods` numbers its
      // names from 0.
      const id = ((ago * ITEMS + place) % FOODS) + 1;
      return {
        uuid: `${date}-${place}`,
        meal: place % 4,
        addedAt: `${date}T08:00:00.000Z`,
        food_server_id: id as DiaryItem['food_server_id'],
        name: `${kinds[(id - 1) % kinds.length]} no. ${id - 1}`,
        portion: 100,
        unit: 'g',
        quantity: 1.5,
        nutrition: { calories: 240, fat: 8, carbohydrates: 30, proteins: 12 },
      };
    });
    return { date, items, body_stats: { weight: 72 }, water: [] };
  });

/**
 * Each metric covers all 3,650 days before the next begins, so no metric has two values on one
 * day. The 100,000 readings make `metric_0` to `metric_27`, the last with only 1,450 days.
 */
export const readings = () =>
  list(READINGS, (index) => ({
    date: dayAgo(index % DAYS),
    source: 'health_connect',
    metric_type: `metric_${Math.floor(index / DAYS)}`,
    value: (index % 997) + 1,
  }));

/** Puts all of it into the database of a phone that is off. */
export function fillWithTenYears(file: string): void {
  const database = new DatabaseSync(file);
  database.exec(schema);
  // One transaction around all inserts spares SQLite a commit for each row.
  database.exec('BEGIN');
  const add = (table: string, rows: object[]) => {
    // The first row names the columns and values go in by position, so all rows of a table need
    // the same keys in the same order.
    const columns = Object.keys(rows[0]!);
    const insert = database.prepare(
      `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
    );
    for (const row of rows)
      insert.run(
        ...Object.values(row).map((value) =>
          typeof value === 'object' ? JSON.stringify(value) : value,
        ),
      );
  };
  add(
    'foods',
    foods().map(({ id, ...food }) => ({ ...food, server_id: id })),
  );
  add('diary', days());
  add(
    'wellness_data',
    readings().map((reading) => ({ ...reading, sync_status: 'synced' })),
  );
  database.exec('COMMIT');
  database.close();
}
