import { Config } from './config';
import type { Sql } from './database';
import { oneOf, refuse, text, type Reader } from './input';
import type { Secrets } from './secrets';

/** A setting of the whole server. Every value is a text. */
interface Row {
  /** The value until somebody has chosen another one. */
  usual: string;
  takes: Reader<string>;
  /** "nobody" marks a secret: it is stored encrypted, and administrators see only that there is one. */
  sees: 'everybody' | 'administrators' | 'nobody';
  /** Some values need more checks: a request of their own makes them and then calls `choose`. */
  writes: 'administrators' | 'its own request';
  /**
   * The environment variable for this value. If it is set, nobody can change the value in the app.
   */
  variable?: string;
  /**
   * If this variable is set, the whole group comes from the environment. Half of a mail server's
   * settings would be useless.
   */
  fixedBy?: string;
}

const flag: Reader<string> = (value, name) => {
  const said = { 1: 'true', 0: 'false' }[String(value)] ?? String(value).toLowerCase();
  return oneOf('true', 'false')(said, name);
};
const line: Reader<string> = (value, name) =>
  /[\r\n]/.test(text(value, name))
    ? refuse('server.must_be_one_line', 400, { name })
    : text(value, name).trim();
const port: Reader<string> = (value, name) => {
  const typed = line(value, name) || '587';
  const isPort = /^\d+$/.test(typed) && Number(typed) > 0 && Number(typed) < 65_536;
  return isPort ? typed : refuse('server.port');
};

const mail = {
  usual: '',
  takes: line,
  sees: 'administrators',
  writes: 'administrators',
  fixedBy: 'SMTP_HOST',
} as const;

/** The app that an administrator has registered for everybody with a maker of watches or scales. */
const wellnessApp = {
  usual: '',
  takes: line,
  sees: 'administrators',
  writes: 'its own request',
} as const;

const rows = {
  password_policy: {
    usual: 'standard',
    takes: oneOf('standard', 'strong'),
    sees: 'administrators',
    writes: 'administrators',
  },
  /** How many hours a new session lasts. 0 means for ever. */
  session_hours: {
    usual: '8760',
    takes: oneOf('0', '8', '24', '168', '720', '2160', '8760'),
    sees: 'everybody',
    writes: 'administrators',
  },
  sharing_enabled: {
    usual: 'true',
    takes: flag,
    sees: 'everybody',
    writes: 'administrators',
  },
  /** Whether people can sign in with a password. */
  password_login: {
    usual: 'true',
    takes: flag,
    sees: 'everybody',
    writes: 'its own request',
    variable: 'OIDC_ENABLE_EMAIL_PASSWORD_LOGIN',
  },
  smtp_host: { ...mail, variable: 'SMTP_HOST' },
  smtp_port: { ...mail, variable: 'SMTP_PORT', usual: '587', takes: port },
  smtp_secure: { ...mail, variable: 'SMTP_SECURE', usual: 'false', takes: flag },
  smtp_user: { ...mail, variable: 'SMTP_USER' },
  smtp_pass: { ...mail, variable: 'SMTP_PASS', takes: text, sees: 'nobody' },
  smtp_from: { ...mail, variable: 'SMTP_FROM' },
  google_health_client_id: wellnessApp,
  google_health_client_secret: { ...wellnessApp, sees: 'nobody' },
  google_health_redirect_uri: wellnessApp,
  withings_client_id: wellnessApp,
  withings_client_secret: { ...wellnessApp, sees: 'nobody' },
  withings_redirect_uri: wellnessApp,
} satisfies Record<string, Row>;

export type ConfigKey = keyof typeof rows;
const table: Record<ConfigKey, Row> = rows;
const keys = Object.keys(rows) as ConfigKey[];

/** Returns how a value is read before it is stored. */
export const readerOf = (key: ConfigKey): Reader<string> => table[key].takes;

/** Administrators see this in place of a secret that is set. */
export const SECRET_MASK = '••••••••';

/**
 * The settings that administrators or the environment choose. Each key has a row in the table
 * above.
 */
export class AppConfig extends Config {
  readonly #fixed = new Map<ConfigKey, string>();

  constructor(
    sql: Sql,
    readonly secrets: Secrets,
  ) {
    super(sql);
    for (const key of keys) {
      const { variable, fixedBy = variable, takes, usual } = table[key];
      if (!variable || !process.env[fixedBy!]) continue;
      const value = process.env[variable];
      this.#fixed.set(key, value ? takes(value, variable) : usual);
    }
  }

  /** Returns the value in effect: the environment's, the chosen one or the usual one. */
  value(key: ConfigKey): string {
    const { sees, usual } = table[key];
    const chosen = this.get(key);
    return (
      this.#fixed.get(key) ?? (sees === 'nobody' ? this.secrets.open(chosen) : chosen) ?? usual
    );
  }
  isOn = (key: ConfigKey): boolean => this.value(key) === 'true';
  isFixed = (key: ConfigKey): boolean => this.#fixed.has(key);

  choose(key: ConfigKey, value: unknown): void {
    const { takes, sees, variable } = table[key];
    if (this.isFixed(key)) refuse('server.set_by_environment', 409, { variable: variable ?? '' });
    const chosen = takes(value, key);
    this.set(key, sees === 'nobody' && chosen ? this.secrets.seal(chosen) : chosen);
  }

  /**
   * Stores a value under the key that a request names. Refuses keys that have a request of their
   * own.
   */
  chooseAsked(asked: string, value: unknown): void {
    const key = keys.find((each) => each === asked && table[each].writes === 'administrators');
    this.choose(key ?? refuse('server.no_such_setting', 404, { asked }), value);
  }

  shownTo(who: 'everybody' | 'administrators'): Partial<Record<ConfigKey, string>> {
    const shown = keys.filter((key) => who === 'administrators' || table[key].sees === who);
    return Object.fromEntries(
      shown.map((key) => {
        const value = this.value(key);
        return [key, table[key].sees === 'nobody' && value ? SECRET_MASK : value];
      }),
    );
  }
}
