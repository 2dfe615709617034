import { orExit } from '../listen';
import { serveServices } from '.';

const { url } = await orExit(serveServices(Number(process.env.PORT ?? 4290)));
console.log(`The outside services are on ${url}`);
