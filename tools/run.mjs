import { spawn, spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** Reads `.env`, as a container does. Variables that are set already stay as they are. */
export function readEnvFile() {
  const file = join(root, '.env');
  if (existsSync(file)) process.loadEnvFile(file);
}

const windows = process.platform === 'win32';
const program = (name) => join(root, 'node_modules', '.bin', name);
const options = (env) => ({ cwd: root, shell: windows, env: { ...process.env, ...env } });

export function stop(sentence) {
  console.error(sentence);
  process.exit(1);
}

/** Runs one of the project's own programs in the foreground and returns its exit code. */
export const tryRun = (name, args = [], env = {}) =>
  spawnSync(program(name), args, { ...options(env), stdio: 'inherit' }).status ?? 1;

/** Runs a program, and ends this one, too, if it fails. */
export function run(name, args, env) {
  const status = tryRun(name, args, env);
  if (status !== 0) process.exit(status);
}

/**
 * Runs several programs at once, and prints the output of each in one piece. If one has failed,
 * this program ends after all of them.
 */
export async function runTogether(tasks) {
  const colours = process.stdout.isTTY ? { FORCE_COLOR: '1' } : {};
  const results = await Promise.all(
    Object.entries(tasks).map(([title, [name, ...args]]) => {
      const began = Date.now();
      return new Promise((resolve) => {
        const child = spawn(program(name), args, options(colours));
        const output = [];
        child.stdout.on('data', (part) => output.push(part));
        child.stderr.on('data', (part) => output.push(part));
        child.on('error', (error) => output.push(Buffer.from(error.message)));
        child.on('close', (status) => {
          const seconds = ((Date.now() - began) / 1000).toFixed(1);
          console.log(`${status === 0 ? '✓' : '✗'} ${title} (${seconds} s)`);
          if (status !== 0) console.log(Buffer.concat(output).toString().trimEnd());
          resolve(status === 0);
        });
      });
    }),
  );
  if (results.includes(false)) process.exit(1);
}
