import { prepare } from './prepare.mjs';
import { run } from './run.mjs';

prepare();
run('tsx', ['server/account.ts', ...process.argv.slice(2)]);
