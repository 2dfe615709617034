/*
 * Installs the packages that serving needs, then builds the page.
 */
import { build } from './build.mjs';
import { prepare } from './prepare.mjs';

await prepare({ forServing: true });
build();
