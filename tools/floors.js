import { dirname, relative, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/**
 * Rooms that aren't part of the app that people run. `server/main.ts` is among them, because tests
 * make a server fail through it.
 */
const around = ['tests', 'bench', 'tools', 'dev', 'server/main.ts'];
const top = ['main.ts', 'App.svelte', 'routes.ts', 'startup', 'worker.ts'];

/**
 * The app from the top down. An import may point to its own room or to one further down, never up.
 * Rooms that stand in one row (an array) don't know each other.
 */
const app = [
  top,
  // The settings show sections of other screens.
  'components/settings',
  [
    'components/shell',
    'components/diary',
    'components/foods',
    'components/editors',
    'components/progress',
    'components/wellness',
    'components/assistant',
    'components/account',
  ],
  'components/food-search',
  'components/ui',
  // The assistant logs what people tell it, so it is above `day`.
  'assistant',
  'day',
  'data/device',
  'data/exports',
  'data/imports',
  'data/account',
  'data/wellness',
  'data/api',
  'data/sync',
  'data/offline',
  'data/sources',
  'app/updates',
  'app/navigation',
  'app/notices',
  'app/news',
  'app/settings',
  'app/server',
  'app/session',
  'app/diagnostics',
  'app/runtime',
  'db',
  'platform',
  'i18n',
  'domain',
];

/**
 * All rooms from the top down. In two rows rooms may know each other: in the first one, and in the
 * app's first one.
 */
const house = [around, 'server', ...app.map((row) => [row].flat().map((room) => `src/${room}`))];
const isOpen = (level) => level === 0 || level === house.length - app.length;

const places = house.flatMap((row, level) =>
  [row].flat().map((room) => ({ room, level, isOpen: isOpen(level) })),
);

function placeOf(file) {
  const path = relative(root, file);
  return places.find(
    ({ room }) =>
      path.replace(/\.ts$/, '') === room.replace(/\.ts$/, '') || path.startsWith(`${room}/`),
  );
}

export const floors = {
  meta: { type: 'problem', schema: [], messages: { up: "'{{from}}' must not know '{{to}}'." } },
  create(context) {
    const here = placeOf(context.filename);
    function check(node) {
      const target = node?.value;
      if (!here || typeof target !== 'string') return;
      const file = target.startsWith('@/')
        ? resolve(root, 'src', target.slice(2))
        : target.startsWith('.') && resolve(dirname(context.filename), target);
      const there = file && !/\.(css|json)$/.test(file) && placeOf(file);
      if (!there || there.room === here.room || there.level > here.level) return;
      if (here.isOpen && there.level === here.level) return;
      context.report({ node, messageId: 'up', data: { from: here.room, to: there.room } });
    }
    return {
      ImportDeclaration: (node) => check(node.source),
      ExportNamedDeclaration: (node) => check(node.source),
      ExportAllDeclaration: (node) => check(node.source),
      ImportExpression: (node) => check(node.source),
      TSImportType: (node) => check(node.argument?.literal ?? node.source),
    };
  },
};

const api = places.find(({ room }) => room === 'src/data/api').level;

/**
 * Refuses the server's paths outside of `src/data/api`. On a phone alone a mistyped path would look
 * like "no data", but a mistyped function doesn't compile.
 */
export const paths = {
  meta: {
    type: 'problem',
    schema: [],
    messages: { path: "The server's paths stand in 'src/data/api', each in a typed function." },
  },
  create(context) {
    const here = placeOf(context.filename);
    if (!here || here.level >= api) return {};
    const check = (node, text) => {
      if (/^\/api\//.test(text)) context.report({ node, messageId: 'path' });
    };
    return {
      Literal: (node) =>
        typeof node.value === 'string' && !node.value.startsWith('@') && check(node, node.value),
      TemplateElement: (node) => check(node, node.value.raw),
    };
  },
};
