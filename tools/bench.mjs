import { prepare, run } from './prepare.mjs';

prepare();
run('vite', ['build', '--logLevel', 'warn']);
run('tsx', ['bench/main.ts', ...process.argv.slice(2)]);
