import { prepare } from './prepare.mjs';
import { run } from './run.mjs';

prepare();
run('tsx', ['dev/server/account.ts', ...process.argv.slice(2)]);
