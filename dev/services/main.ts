/*
 * Starts all outside services for development, on port 4290 unless `PORT` says otherwise.
 */
import { orExit } from '../../server/listen';
import { serveServices } from '.';

const { url, mail } = await orExit(serveServices(Number(process.env.PORT ?? 4290)));
console.log(`The outside services are on ${url}`);
console.log(`Letters sent to 127.0.0.1:${mail.port} are on ${url}/mail`);
