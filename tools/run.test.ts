/*
 * Checks that `runTogether` ends its programs when only the parent process gets the signal. The
 * child writes its process id to a file, through which the test can watch it.
 */
import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';

test('Ctrl+C also ends programs that were started only after it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'run-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'pid');
  const work = `require('node:fs').writeFileSync(${JSON.stringify(file)}, String(process.pid));
    setTimeout(() => {}, 30_000);`;
  const code = `const { runTogether } = await import('./tools/run.mjs');
    await runTogether({ work: ['tsx', '-e', ${JSON.stringify(work)}] });`;
  const command = spawn(process.execPath, ['--input-type=module', '-e', code]);
  // Until the file exists this gives 0, which is falsy, so `waitUntil` asks again.
  const pid = await vi.waitUntil(() => {
    try {
      return Number(readFileSync(file, 'utf8'));
    } catch {
      return 0;
    }
  });
  // The signal doesn't reach the program itself.
  command.kill('SIGINT');
  // Signal 0 only asks whether the process exists, and ESRCH means that it is gone.
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'));
});
