/** Times of the server end like this. Those of this device's clock end in "Z". */
const OF_SERVER = '+00:00';

let last = '';

/** Returns the latest time of the server that this page knows. */
export const latestServerTime = () => last;

/** Call this with every answer of the server, and with every record that a screen gets from the copies. */
export function noteServerTimes(answer: unknown): void {
  for (const row of Array.isArray(answer) ? answer : [answer]) {
    const time = (row as { updated_at?: string } | null)?.updated_at;
    if (time && time > last && time.endsWith(OF_SERVER)) last = time;
  }
}
