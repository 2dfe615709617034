import type { DateKey } from '@/domain/records';
import type { ReadingSource } from '@/domain/readings';
import type { LinkTrouble } from '@/domain/wellness/link-trouble';
import type { RoutePoint, WireWorkout } from '@/domain/wire';
import { fetchOutside } from '../fetch-outside';

/** The app that is registered at a provider for this server. */
export interface ClientApp {
  id: string;
  secret: string;
  /** Where people are led back to, registered there to the letter. */
  redirectUri: string;
}
export interface Tokens {
  access: string;
  refresh: string;
  /** Milliseconds. */
  expiresAt: number;
  /** What the person allows, in the provider's words. */
  scope: string;
}
/** The person's names at a provider, as a status says them. */
export type Names = Partial<Record<'withingsUserId' | 'fitbitUserId' | 'googleUserId', string>>;
export interface Grant {
  tokens: Tokens;
  names: Names;
}

export interface Span {
  from: DateKey;
  to: DateKey;
}
export type Values = Record<string, number | undefined>;
export type FoundWorkout = Omit<WireWorkout, 'source'> & { source_id: string };
export interface Found {
  days: Record<DateKey, Values>;
  workouts: FoundWorkout[];
  /** It is all that there is: what isn't in it any more was taken back, as a weight of somebody else. */
  isAll?: boolean;
  /** What could not be read; all else was. */
  troubles: Trouble[];
}

/** What a person has allowed. */
export interface Access {
  /** In the provider's words. */
  scope: string;
  /** Makes a request with the person's token, and again with a new one where that has ended. */
  ask<Answer>(request: (token: string) => Promise<Answer>): Promise<Answer>;
}

/** Somebody who measures people: how to get access, what to fetch, which field is which metric. */
export interface WatchProvider {
  source: ReadingSource;
  name: string;
  /** Its name in this server's paths. */
  path: string;
  /** Why access ends there by itself. */
  ended: LinkTrouble;
  /** Milliseconds between the beginnings of two requests for one person. */
  pause: number;
  /** Days that are read at once: first, so that somebody who waits sees them soon, and from then on. */
  pieces: [first: number, later: number];

  /** The page where the person is asked. `verifier` proves later that it was this server that began. */
  begin(app: ClientApp, state: string): Promise<{ url: URL; verifier?: string }>;
  /** `returned` is what the provider gave the person to take back here. */
  finish(app: ClientApp, returned: URLSearchParams, verifier?: string): Promise<Grant>;
  renew(app: ClientApp, tokens: Tokens): Promise<Tokens>;
  /** Tells the provider that access isn't needed any more. */
  revoke(app: ClientApp, grant: Grant): Promise<void>;

  read(access: Access, span: Span, wants: { workouts: boolean }): Promise<Found>;
  workouts?(access: Access, span: Span): Promise<FoundWorkout[]>;
  route?(access: Access, workout: string): Promise<RoutePoint[]>;
}

/** Beside what people are told: a token that has ended, and one that doesn't allow this. */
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
  /** There is no access any more: only the person can give it anew. */
  get endsLink(): boolean {
    return ['ended', 'google_ended', 'refused', 'unreadable'].includes(this.kind);
  }
  /** The same request may work later. */
  get passes(): boolean {
    return ['busy', 'away', 'slow'].includes(this.kind);
  }
}

const PATIENCE = 20_000;

/** Sends a request to a provider. One without any answer counts as an outage of the provider. */
export const send = (url: string, options: RequestInit = {}): Promise<Response> =>
  fetchOutside(url, {
    redirect: 'manual',
    signal: AbortSignal.timeout(PATIENCE),
    ...options,
  }).catch((error: Error) => {
    const { message } = error.cause instanceof Error ? error.cause : error;
    throw new Trouble('away', message);
  });
