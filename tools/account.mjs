/*
 * Loads the environment file, prepares for serving and then runs the account program with the
 * arguments given.
 */
import { prepare } from './prepare.mjs';
import { readEnvFile, run } from './run.mjs';

readEnvFile();
await prepare({ forServing: true });
run('tsx', ['server/account.ts', ...process.argv.slice(2)]);
