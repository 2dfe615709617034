/*
 * Wraps the console's methods so that a logged line goes to the buffer and the log file before it
 * is printed. Errors and rejections that nobody caught are noted in the same way and also get a
 * crash file.
 */
import { isNative } from '../runtime';
import { writeCrash } from './crash-file';
import { isVerboseLogging, record, textOf } from './lines';
import { deleteOldLogs, keepLine } from './log-file';

const LEVELS = ['log', 'info', 'warn', 'error', 'debug'] as const;

function note(level: string, parts: unknown[]): void {
  try {
    keepLine(record(level, parts));
  } catch {
    // The line is printed all the same.
  }
}

/**
 * Records what is logged to the console, and errors that nobody caught. Called once, before
 * anything else runs.
 */
export function installLogCapture(): void {
  for (const level of LEVELS) {
    // The wrapper must call this bound original: calling `console[level]` would call the wrapper
    // itself without end.
    const print = console[level].bind(console);
    console[level] = (...parts: unknown[]) => {
      note(level, parts);
      print(...parts);
    };
  }

  window.addEventListener('error', ({ message, filename, lineno, colno, error }) => {
    // Noted before the crash is written, so that the report's last lines include the error.
    note('error', ['[uncaught]', message, 'at', `${filename}:${lineno}`]);
    void writeCrash({
      kind: 'uncaught error',
      message,
      source: filename && `${filename}:${lineno}:${colno}`,
      stack: (error as Error | null)?.stack,
    });
  });
  window.addEventListener('unhandledrejection', ({ reason }) => {
    note('error', ['[unhandled rejection]', reason]);
    // A promise can be rejected with null or undefined, which can't be destructured.
    const { stack } = (reason ?? {}) as Error;
    void writeCrash({ kind: 'unhandled rejection', message: textOf(reason), stack });
  });

  if (isNative && isVerboseLogging()) void deleteOldLogs();
}
