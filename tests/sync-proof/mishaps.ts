/*
 * Maps the name of each mishap to what brings it about, for a random story that picks one and
 * awaits it. Those that use `faults` act on the server's side, the others on the one device they
 * are given. Random details come from the story's `chance`, so that they follow from its seed.
 * Some entries end trouble instead, such as 'server well' and 'network back'.
 */
import type { Faults } from '../support/faults';
import type { Chance } from './chance';
import type { Device } from './devices';

const TABLES = ['foods', 'meals', 'diary', 'activity', 'fasts', 'settings'];
/** Proxies and the sign-in pages of hotels answer with these statuses. */
const PAGES = [200, 401, 403, 404, 502];

/**
 * The result may be a promise or nothing, since the caller just awaits it.
 */
type Mishap = (faults: Faults, device: Device, chance: Chance) => unknown;

/**
 * What can happen to a device, or between it and its server. Each mishap lasts until everything is
 * repaired.
 */
export const mishaps: Record<string, Mishap> = {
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
  'page from something in between': (_, device, chance) =>
    device.do('meet', { pages: Array(1 + chance.below(4)).fill(chance.one(PAGES)) }),
  'push that takes seconds': (_, device, chance) =>
    device.do('meet', { pushes: [500 + chance.below(2000)] }),
  'no network': (_, device) => device.do('connect', false),
  'in a cellar': (_, device) => device.do('connect', false),
  'network back': (_, device) => device.do('connect', true),
  'clock set right': (_, device) => device.setClock(0),
  'tab reloaded': async (_, device, chance) => {
    // For a phone this mishap does nothing.
    if (device.kind === 'phone') return;
    const tab = chance.one(device.tabs);
    // The tab has to be closed first. Opened anew, it runs the page with fresh modules, so what
    // was only in its memory is gone.
    await device.do('closeTab', tab);
    await device.do('openTab', tab);
  },
  // The device starts only after the kill is complete.
  killed: (_, device) => device.kill().then(() => device.start()),
};
