import type { Hono, MiddlewareHandler } from 'hono';
import type { Services } from '@/domain/services';
import type { Accounts, Session } from './accounts';
import type { AppConfig } from './app-config';
import type { Chat } from './chat';
import type { Database, Sql } from './database';
import type { Days } from './days';
import type { Letters } from './letters';
import type { Mail } from './mail';
import type { OneTimeLinks } from './one-time-links';
import type { SignInProviders } from './sign-in-providers';
import type { Records } from './records';
import type { Settings } from './settings';
import type { RecordTable } from './shapes';
import type { Wellness } from './wellness';

/** Makes a server fail in the ways that tests ask for. */
export interface Faults {
  /** Runs before every route. */
  middleware: MiddlewareHandler;
  /** Returns why a push of this table should fail, if it should. */
  refusalOf(table: string): string | undefined;
  /** Requests by which tests in another process choose the faults. */
  routes(context: Context): Hono;
}

export interface ServerOptions {
  database: Database;
  /** The folder with the database and the uploads. */
  folder: string;
  /** The built page. */
  dist: string;
  /** The path under which all is served, such as "/zelvora"; empty at the root. */
  basePath?: string;
  /** Addresses of the outside services, if they aren't the true ones. */
  services?: Services;
  /** Whether the server also does by itself what is due, such as reminders and backups. */
  keepsTime?: boolean;
  /** Only tests set this. */
  faults?: Faults;
}

/** What the routes work with. */
export interface Context extends ServerOptions {
  sql: Sql;
  config: AppConfig;
  accounts: Accounts;
  links: OneTimeLinks;
  mail: Mail;
  letters: Letters;
  signInProviders: SignInProviders;
  records: Record<RecordTable, Records>;
  days: Days;
  chat: Chat;
  settings: Settings;
  wellness: Wellness;
  basePath: string;
  /** Whether people see what others share. */
  sharing: () => boolean;
}

/** What a request knows about the person who sent it. */
export interface Env {
  Variables: {
    /** The id of the account whose data the request reads or changes. */
    owner: number;
    session: Session | undefined;
  };
}
