/*
 * Answers requests about foods, meals and recipes. Lists go through `own`, which merges waiting
 * changes into the server's answer or the copies here; single records go through the shared
 * handlers.
 */
import { keepList, rowsIn } from './copies';
import type { Row } from './entries';
import { readOrRecall, type Call } from './exchange';
import { mergeQueuedRows } from './merge';
import { records } from './records';
import type { Routes } from './routes';

/**
 * Returns the person's foods, meals or recipes. Without an answer from the server, or anything
 * created here, it rejects.
 */
function own(call: Call, store: 'foods' | 'meals' | 'recipes'): Promise<Row[]> {
  // Waiting changes know only foods and meals, so recipes count as meals there, although their
  // copies have a store of their own.
  const table = store === 'foods' ? 'foods' : 'meals';
  const belongs = ({ is_recipe }: Row) => !!is_recipe === (store === 'recipes');
  // What others share is available only while the server is.
  if (call.query.has('group')) return call.send();
  return readOrRecall<Row[]>(call, {
    kind: table,
    keep: (transaction, rows) => keepList(transaction, store, rows),
    recall: (transaction) => rowsIn(transaction, store),
    show(rows, waiting) {
      if (rows && !waiting.length) return rows;
      // Waiting meals and recipes come mixed, so the wrong kind is filtered out after merging.
      const shown = mergeQueuedRows(rows ?? [], waiting, table).filter(belongs);
      // An empty list from the server stays a valid answer; undefined means that nothing is known.
      return rows || shown.length ? shown : undefined;
    },
  });
}

const foods = records('foods');
const meals = records('meals');

/**
 * Meals and recipes share their paths; only the list tells them apart, by `recipes` in the query.
 */
export const catalogueRoutes: Routes = {
  'GET /api/foods': (call) => own(call, 'foods'),
  'GET /api/foods/:id': foods.find,
  'POST /api/foods': (call) => foods.create(call),
  'PUT /api/foods/:id': (call) => foods.change(call),
  'DELETE /api/foods/:id': foods.remove,

  'GET /api/meals': (call) => own(call, call.query.has('recipes') ? 'recipes' : 'meals'),
  'GET /api/meals/:id': meals.find,
  'POST /api/meals': (call) => meals.create(call),
  'PUT /api/meals/:id': (call) => meals.change(call),
  'DELETE /api/meals/:id': meals.remove,
};
