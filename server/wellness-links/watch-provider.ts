import type { DateKey } from '@/domain/records';
import type { ReadingSource } from '@/domain/readings';
import type { LinkTrouble } from '@/domain/wellness/link-trouble';
import type { RoutePoint, WireWorkout } from '@/domain/wire';
import { fetchOutside } from '../fetch-outside';

/** The app that is registered at a provider for this server. */
export interface ClientApp {
  id: string;
  secret: string;
  /**
   * The address to which people are led back. At the provider exactly the same text has to be
   * registered.
   */
  redirectUri: string;
}
export interface Tokens {
  access: string;
  refresh: string;
  /** In milliseconds. */
  expiresAt: number;
  /** What the person allows, in the provider's words. */
  scope: string;
}
/** The person's ids at a provider, as the request for a link's status returns them. */
export type ProviderIds = Partial<
  Record<'withingsUserId' | 'fitbitUserId' | 'googleUserId', string>
>;
export interface Grant {
  tokens: Tokens;
  names: ProviderIds;
  /** Why some readings will never come, although the link works. */
  lacking?: LinkTrouble;
}

export interface DaySpan {
  from: DateKey;
  to: DateKey;
}
export type MetricValues = Record<string, number | undefined>;
export type FoundWorkout = Omit<WireWorkout, 'source'> & { source_id: string };
export interface FoundReadings {
  days: Record<DateKey, MetricValues>;
  workouts: FoundWorkout[];
  /** The days whose night isn't over yet, so that its values will still change. */
  openNights?: DateKey[];
  /**
   * Whether these are all readings of the days. If so, a stored one that is missing here was
   * removed at the provider, such as the weight of somebody else.
   */
  isAll?: boolean;
  /** Why some readings never come, although the link works. */
  lacking?: LinkTrouble;
  /** Why some of the data couldn't be read. Everything else could. */
  troubles: Trouble[];
}

/** This server's access to a person's readings. */
export interface ReadingAccess {
  /** What the person allows, in the provider's words. */
  scope: string;
  /**
   * Sends a request with the person's token, and sends it again with a new token if the old one has
   * ended.
   */
  ask<Answer>(request: (token: string) => Promise<Answer>): Promise<Answer>;
}

/**
 * Describes a maker of watches or scales: how to get access, what to fetch, and which field is
 * which metric.
 */
export interface WatchProvider {
  source: ReadingSource;
  name: string;
  /** The provider's name in this server's paths. */
  path: string;
  /** The trouble that people are shown if the provider ends the access. */
  ended: LinkTrouble;
  /** Milliseconds between the beginnings of two requests for one person. */
  pause: number;
  /**
   * How many days are read at once. The first request may ask for fewer, so that somebody who waits
   * soon sees them.
   */
  pieces: [first: number, later: number];

  /**
   * Returns the page where the person is asked. `verifier` proves later that this server began it.
   */
  begin(app: ClientApp, state: string): Promise<{ url: URL; verifier?: string }>;
  /** `returned` contains the parameters of the address at which the person came back. */
  finish(app: ClientApp, returned: URLSearchParams, verifier?: string): Promise<Grant>;
  renew(app: ClientApp, tokens: Tokens): Promise<Tokens>;
  /** Tells the provider that access isn't needed any more. */
  revoke(app: ClientApp, grant: Grant): Promise<void>;

  read(access: ReadingAccess, span: DaySpan, wants: { workouts: boolean }): Promise<FoundReadings>;
  workouts?(access: ReadingAccess, span: DaySpan): Promise<FoundWorkout[]>;
  route?(access: ReadingAccess, workout: string): Promise<RoutePoint[]>;
}

/**
 * People are shown each `LinkTrouble`. The other two are about a token: it has ended, or it doesn't
 * allow the request.
 */
type Kind = LinkTrouble | 'expired' | 'scope';

/** Why a provider did not do what it was asked for. */
export class Trouble extends Error {
  constructor(
    readonly kind: Kind,
    detail: string,
    /** Milliseconds until it may be asked again. */
    readonly wait = 0,
  ) {
    super(`${kind}: ${detail}`);
  }

  /** The reason that people are shown. */
  get told(): LinkTrouble {
    return this.kind === 'expired' || this.kind === 'scope' ? 'not_allowed' : this.kind;
  }
  /** Whether the access has ended, so that only the person can give it again. */
  get endsLink(): boolean {
    return ['ended', 'google_ended', 'refused', 'unreadable'].includes(this.kind);
  }
  /** Whether the same request may work later. */
  get passes(): boolean {
    return ['busy', 'away', 'slow'].includes(this.kind);
  }
}

const PATIENCE = 20_000;

/** Sends a request to a provider. One without any answer counts as an outage of the provider. */
export const askProvider = (url: string, options: RequestInit = {}): Promise<Response> =>
  fetchOutside(url, {
    redirect: 'manual',
    signal: AbortSignal.timeout(PATIENCE),
    ...options,
  }).catch((error: Error) => {
    const { message } = error.cause instanceof Error ? error.cause : error;
    throw new Trouble('away', message);
  });
