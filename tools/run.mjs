import { spawn, spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** A container reads the same file. What stands in the environment already comes first. */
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

/** Runs one of the project's own programs in the foreground and answers its exit code. */
export const tryRun = (name, args = [], env = {}) =>
  spawnSync(program(name), args, { ...options(env), stdio: 'inherit' }).status ?? 1;

/** The same where a failure ends this program, too. */
export function run(name, args, env) {
  const status = tryRun(name, args, env);
  if (status !== 0) process.exit(status);
}

/**
 * Runs several beside each other and prints what each has to say in one piece. All are heard, then
 * one failure ends this program.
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
