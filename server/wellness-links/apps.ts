import { MASK, type ConfigKey } from '../app-config';
import type { Context } from '../context';
import { refuse } from '../input';
import type { ClientApp, WatchProvider } from './watch-provider';

interface Row {
  client_id: string;
  client_secret: string;
  redirect_uri: string;
}

/** Where the app stands that an administrator has registered for everybody. */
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

/** The apps by which providers know this server: one for everybody, and those that people have of their own. */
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

  /** With which app somebody connects, if there is a whole one. */
  of(owner: number, provider: WatchProvider): ClientApp | undefined {
    const app = this.#own(owner, provider) ?? this.#shared(provider);
    return app.id && app.secret ? app : undefined;
  }

  /** The app of a link, with the secret that it has by now. */
  renewed(owner: number, provider: WatchProvider, app: ClientApp): ClientApp {
    const now = this.of(owner, provider);
    return now?.id === app.id ? { ...app, secret: now.secret } : app;
  }

  /** What somebody has saved of their own, without the secret. */
  shown(owner: number, provider: WatchProvider) {
    const { id = '', redirectUri = '' } = this.#own(owner, provider) ?? {};
    return { client_id: id, redirect_uri: redirectUri };
  }

  /** Without a secret, or with dots in its place, the one that is kept counts. */
  save(owner: number, provider: WatchProvider, app: ClientApp, isForEverybody: boolean): void {
    const { sql, config } = this.context;
    const kept =
      this.#own(owner, provider) ?? (isForEverybody ? this.#shared(provider) : undefined);
    const secret = app.secret && app.secret !== MASK ? app.secret : kept?.secret;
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
