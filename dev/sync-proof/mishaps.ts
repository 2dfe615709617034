/*
 * Lists by name what can go wrong while devices sync. Each entry is a function that either sets up
 * a fault at the server or does something to the device, and draws its sizes from the `Chance` it
 * is given. Entries return what their call returns, so a caller can wait for those that take time.
 */
import type { Faults } from '../server/testing/faults';
import type { Chance } from './chance';
import type { Device } from './devices';

const TABLES = ['foods', 'meals', 'diary', 'activity', 'fasts', 'settings'];

/** What can happen to a device, or between it and its server. Each lasts until all is well again. */
export const mishaps: Record<string, (faults: Faults, device: Device, chance: Chance) => unknown> =
  {
    'lost answer to a push': (faults) => faults.loseAnswer('POST /api/sync/push', 1),
    'lost answer to a pull': (faults) => faults.loseAnswer('GET /api/sync/pull', 1),
    'lost answer to a change': (faults) => faults.loseAnswer('PUT /api/*', 1),
    'line that breaks': (faults, _, chance) => faults.loseAnswer('* /api/*', 1 + chance.below(4)),
    'server busy': (faults, _, chance) =>
      faults.answer('* /api/*', 503, '<h1>Not now</h1>', 1 + chance.below(3)),
    'slow line': (faults, _, chance) =>
      faults.delay('* /api/*', 20 + chance.below(300), 1 + chance.below(5)),
    'table refused': (faults, _, chance) => faults.refuseTable(chance.one(TABLES)),
    'server well': (faults) => faults.clear(),
    'no network': (_, device) => device.do('connect', false),
    'in a cellar': (_, device) => device.do('connect', false),
    'network back': (_, device) => device.do('connect', true),
    // The start is chained to the kill, so whoever waits for this has a running device again.
    killed: (_, device) => device.kill().then(() => device.start()),
  };
