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

export const windows = process.platform === 'win32';
const program = (name) => join(root, 'node_modules', '.bin', name);
const options = (env) => ({ cwd: root, shell: windows, env: { ...process.env, ...env } });

export function stop(sentence) {
  console.error(sentence);
  process.exit(1);
}

/** A terminal sends these to all programs in it, so that those started here end, too. */
const SIGNALS = ['SIGINT', 'SIGHUP'];
/** Ends this program as usual, so that it tidies up. */
export const end = (_, number) => process.exit(128 + number);
for (const signal of SIGNALS) process.on(signal, end);

/** Call this before starting a server, which ends in its own way. */
export function leaveSignals() {
  for (const signal of SIGNALS) process.off(signal, end);
}

/**
 * Runs a program and waits for its end, also after Ctrl+C. Some tidy up for a while then, and the
 * next command must not begin before.
 */
export function runSync(command, args, options) {
  const result = spawnSync(command, args, options);
  if (result.signal === 'SIGINT' || result.status === 130) process.exit(130);
  return result;
}

/** Runs one of the project's own programs in the foreground and returns its exit code. */
export function tryRun(name, args = [], env = {}) {
  const { status, error } = runSync(program(name), args, { ...options(env), stdio: 'inherit' });
  if (error) stop(`${name} could not be started: ${error.message}`);
  return status ?? 1;
}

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
        // If Ctrl+C came just before they were started, they know nothing of it.
        process.on('exit', () => child.kill());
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
