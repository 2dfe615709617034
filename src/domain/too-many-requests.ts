import { DAY, MINUTE, SECOND } from './lengths-of-time';
import { SaidError } from './text-key';

/** What an outside service has answered. */
export interface ServiceAnswer {
  status: number;
  /** Their names may have capital letters. */
  headers?: Record<string, string>;
  data: unknown;
}

/** Google and GitHub use 403 for this, too, which else means that something isn't allowed. */
const SAYS_SO = /rate.?limit|(quota|daily.?limit).?exceeded/i;

/**
 * Returns how many milliseconds a service wants to be left alone because it was asked too often, or
 * nothing if it doesn't say so.
 */
export function restAfter({ status, headers = {}, data }: ServiceAnswer, now: number) {
  const isTooMany = status === 429 || (status === 403 && SAYS_SO.test(JSON.stringify(data) ?? ''));
  if (!isTooMany) return undefined;
  const header = (wanted: string) =>
    Object.entries(headers).find(([name]) => name.toLowerCase() === wanted)?.[1] ?? '';
  const after = header('retry-after');
  const until = Date.parse(after) || Number(header('x-ratelimit-reset')) * SECOND;
  const rest = Number(after) ? Number(after) * SECOND : until - now;
  return rest > 0 ? Math.min(rest, DAY) : MINUTE;
}

/** A time in which nobody may ask a service. */
export interface Rest {
  since: number;
  until: number;
}
/** If the clock was set back, the rest is over, because it could otherwise last for days. */
export const isResting = (rest: Rest | undefined, now: number): rest is Rest =>
  !!rest && now >= rest.since && now < rest.until;

/** Leaves services alone that were asked too often. Some shut out whoever goes on. */
export class Rests {
  readonly #rests = new Map<string, Rest>();
  constructor(private readonly now: () => number) {}

  #check(host: string, whose: string): void {
    const now = this.now();
    const rest = this.#rests.get(whose);
    if (!isResting(rest, now)) return;
    const minutes = Math.ceil((rest.until - now) / MINUTE);
    throw new SaidError(`Too many requests to ${host}. Try again in ${minutes} min.`, {
      key: 'errors.asked_too_often',
      values: { source: host, minutes },
    });
  }

  /** Sends a request, unless the service must not be asked yet. Some count the requests of each key. */
  async ask<Answer extends ServiceAnswer>(
    url: string,
    send: () => Promise<Answer>,
  ): Promise<Answer> {
    const { host, searchParams } = new URL(url);
    const whose = `${host} ${searchParams.get('api_key') ?? ''}`;
    this.#check(host, whose);
    const answer = await send();
    const since = this.now();
    const rest = restAfter(answer, since);
    if (rest) {
      this.#rests.set(whose, { since, until: since + rest });
      this.#check(host, whose);
    }
    return answer;
  }
}
