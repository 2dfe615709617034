import { SECRET_MASK, type ConfigKey } from '../app-config';
import type { Context } from '../context';
import { refuse } from '../input';
import type { ClientApp, WatchProvider } from './watch-provider';

interface Row {
  client_id: string;
  client_secret: string;
  redirect_uri: string;
}

/**
 * The settings of the server that describe the app which an administrator has registered for
 * everybody.
 */
const SHARED: Record<string, Record<keyof ClientApp, ConfigKey>> = {
  fitbit: {
    id: 'google_health_client_id',
    secret: 'google_health_client_secret',
    redirectUri: 'google_health_redirect_uri',
  },
  withings: {
    id: 'withings_client_id',
    secret: 'withings_client_secret',
    redirectUri: 'withings_redirect_uri',
  },
};

/**
 * The apps under which providers know this server: one for everybody, and those that people have
 * registered themselves.
 */
export class Apps {
  constructor(private readonly context: Pick<Context, 'sql' | 'config'>) {}

  #own(owner: number, { source }: WatchProvider): ClientApp | undefined {
    const { sql, config } = this.context;
    const row = sql.get<Row>(
      'SELECT * FROM wellness_apps WHERE owner = ? AND source = ?',
      owner,
      source,
    );
    return (
      row && {
        id: row.client_id,
        secret: config.secrets.open(row.client_secret) ?? '',
        redirectUri: row.redirect_uri,
      }
    );
  }
  #shared({ source }: WatchProvider): ClientApp {
    const { id, secret, redirectUri } = SHARED[source]!;
    const { config } = this.context;
    return {
      id: config.value(id),
      secret: config.value(secret),
      redirectUri: config.value(redirectUri),
    };
  }

  /** Returns the app with which somebody connects, if it is complete. */
  of(owner: number, provider: WatchProvider): ClientApp | undefined {
    const app = this.#own(owner, provider) ?? this.#shared(provider);
    return app.id && app.secret ? app : undefined;
  }

  /** Returns the app of a link with its newest secret. */
  renewed(owner: number, provider: WatchProvider, app: ClientApp): ClientApp {
    const now = this.of(owner, provider);
    return now?.id === app.id ? { ...app, secret: now.secret } : app;
  }

  /** Returns somebody's own app without its secret. */
  shown(owner: number, provider: WatchProvider) {
    const { id = '', redirectUri = '' } = this.#own(owner, provider) ?? {};
    return { client_id: id, redirect_uri: redirectUri };
  }

  /** Stores an app. If the secret is missing or masked, the stored one stays. */
  save(owner: number, provider: WatchProvider, app: ClientApp, isForEverybody: boolean): void {
    const { sql, config } = this.context;
    const stored =
      this.#own(owner, provider) ?? (isForEverybody ? this.#shared(provider) : undefined);
    const secret = app.secret && app.secret !== SECRET_MASK ? app.secret : stored?.secret;
    if (app.id && !secret) refuse('server.client_secret_missing');
    sql.write(() => {
      sql.run('DELETE FROM wellness_apps WHERE owner = ? AND source = ?', owner, provider.source);
      if (isForEverybody)
        for (const [field, key] of Object.entries(SHARED[provider.source]!))
          config.choose(key, { ...app, secret: secret ?? '' }[field as keyof ClientApp]);
      else if (app.id)
        sql.run(
          `INSERT INTO wellness_apps (owner, source, client_id, client_secret, redirect_uri)
           VALUES (?, ?, ?, ?, ?)`,
          owner,
          provider.source,
          app.id,
          config.secrets.seal(secret!),
          app.redirectUri,
        );
    });
  }
}
