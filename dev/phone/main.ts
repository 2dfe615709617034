import { orExit } from '../listen';
import { servePhone } from './serve';

const folder = process.env.DATA_DIR ?? 'data/phone';
const { url } = await orExit(servePhone(folder, Number(process.env.PORT ?? 4281)));
console.log(`The phone is on ${url}`);
