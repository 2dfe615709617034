/*
 * Mounts every imitated service under its own path prefix in one Hono app and serves that app on
 * 127.0.0.1. `serveServices` starts the mail server first, because `services` needs its array of
 * letters: the server adds to that array, and `/mail` lists the same one over HTTP.
 */
import { Hono } from 'hono';
import { cors } from 'hono/cors';
import { listen } from '../../server/listen';
import type { Faults } from '../../tests/support/faults';
import { addressesAt } from '../../server/addresses';
import { foodDataCentral } from './food-data-central';
import { googleHealth } from './google-health';
import { keycloak } from './keycloak';
import { inbox, mailServer, type ReceivedLetter } from './mail';
import { anthropic, gemini, openAi } from './models';
import { openFoodFacts } from './open-food-facts';
import { pushServices } from './push-services';
import { receiver } from './receiver';
import { mealie, panvelo } from './recipes';
import { github } from './releases';
import { streetMap } from './street-map';
import { withings } from './withings';

/**
 * All outside services that Zelvora asks, on this computer. Their interfaces are the public ones,
 * their contents are made up.
 */
export function services(faults?: Faults, letters: ReceivedLetter[] = []): Hono {
  // Hono runs handlers in the order of registration, so CORS and the faults come before all routes
  // and apply to each. Without faults, a middleware that just calls `next` stands in.
  return new Hono()
    .use(cors())
    .use(faults?.middleware ?? ((_, next) => next()))
    .route('/off', openFoodFacts())
    .route('/usda', foodDataCentral())
    .route('/tiles', streetMap())
    .route('/anthropic', anthropic())
    .route('/openai', openAi())
    .route('/gemini', gemini())
    .route('/mealie', mealie())
    .route('/panvelo', panvelo())
    .route('/mail', inbox(letters))
    .route('/push', pushServices())
    .route('/keycloak', keycloak())
    .route('/receiver', receiver())
    .route('/withings', withings())
    .route('/google', googleHealth())
    .route('/github', github());
}

export async function serveServices(port = 0, faults?: Faults) {
  const mail = await mailServer();
  const { url, close } = await listen(services(faults, mail.letters), port, '127.0.0.1');
  return {
    url,
    addresses: addressesAt(url),
    mail,
    // Closes both servers side by side; `void` drops the array of results.
    close: async () => void (await Promise.all([close(), mail.close()])),
  };
}
