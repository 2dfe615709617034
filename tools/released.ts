import { existsSync } from 'node:fs';

// The one file of a release is both programs that its `package.json` names. A container reads `.env`
// before it starts; what stands in the environment already comes first.
if (existsSync('.env')) process.loadEnvFile();
const [program] = process.argv.splice(2, 1);
await (program === 'account' ? import('../server/account') : import('../server/main'));
