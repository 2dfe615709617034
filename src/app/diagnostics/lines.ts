import { deviceStorage } from '@/platform/browser-storage';
import { nowIso } from '@/platform/clock';
import { withoutSecrets } from '@/platform/secrets';
import { getWay, isNative } from '../runtime';

/** The latest lines of the console. People read them in the settings, or send them with a report. */
const lines: string[] = [];
let version = 'unknown';

export function setDiagnosticsVersion(text: string): void {
  version = text;
}

export const isVerboseLogging = () => deviceStorage.read('zv:verboseLogging') === '1';

/** Logs a line that matters only to somebody who looks for a fault. */
export function logVerbose(...parts: unknown[]): void {
  if (isVerboseLogging()) console.log(...parts);
}

export function textOf(part: unknown): string {
  if (typeof part === 'string') return part;
  if (part instanceof Error) {
    const { stack, message } = part;
    // Some browsers leave the message out of the stack.
    return !stack ? message : stack.includes(message) ? stack : `${message}\n${stack}`;
  }
  try {
    return JSON.stringify(part) ?? String(part);
  } catch {
    return String(part);
  }
}

/** Records a line without its secrets, and returns it. */
export function record(level: string, parts: unknown[]): string {
  const time = nowIso().slice(11, 23);
  const text = withoutSecrets(parts.map(textOf).join(' '));
  const line = `[${time}] [${level.toUpperCase()}] ${text}`;
  lines.push(line);
  const surplus = lines.length - (isVerboseLogging() ? 1000 : 500);
  if (surplus > 0) lines.splice(0, surplus);
  return line;
}

export const recentLines = (): readonly string[] => lines;
export function clearLogBuffer(): void {
  lines.length = 0;
}

function whereItRuns(): { mode: string; server?: string | null } {
  if (!isNative) return { mode: 'web (PWA)' };
  try {
    // A phone alone remembers the server that it left.
    const server = getWay() === 'phone alone' ? null : localStorage.getItem('zv:lastServerUrl');
    return { mode: server ? 'native (server)' : 'native (local)', server };
  } catch {
    return { mode: 'unknown' };
  }
}

export function diagnosticsHeader(): string {
  const { mode, server } = whereItRuns();
  const agent = globalThis.navigator?.userAgent;
  return [
    `Zelvora ${version} · ${mode} · ${nowIso()}`,
    ...(server ? [`Server: ${server}`] : []),
    ...(agent ? [`User agent: ${agent}`] : []),
    '─'.repeat(60),
    '',
  ].join('\n');
}

export const getDiagnosticsLog = () => diagnosticsHeader() + lines.join('\n');
