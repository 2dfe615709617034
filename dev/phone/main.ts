/*
 * Serves the phone kept in one folder, with folder, port and services taken from the environment,
 * and prints its address.
 */
import { orExit } from '../../server/listen';
import { addressesAt } from '../../server/addresses';
import { servePhone } from './serve';

const { SERVICES_URL } = process.env;
const services = SERVICES_URL ? addressesAt(SERVICES_URL) : undefined;
const folder = process.env.DATA_DIR ?? 'data/phone';
const { url } = await orExit(servePhone(folder, Number(process.env.PORT ?? 4281), services));
console.log(`The phone is on ${url}`);
