import { prepare, run } from './prepare.mjs';

prepare();
run('tsx', ['dev/server/account.ts', ...process.argv.slice(2)]);
