import { existsSync } from 'node:fs';

// The one file of a release contains both programs that its `package.json` names. A container reads
// `.env` before it starts, and variables that are set already stay as they are.
if (existsSync('.env')) process.loadEnvFile();
const [program] = process.argv.splice(2, 1);
await (program === 'account' ? import('../server/account') : import('../server/main'));
