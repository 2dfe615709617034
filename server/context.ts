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
import type { Table } from './shapes';
import type { Wellness } from './wellness';

/** What tests may do to a server. */
export interface Faults {
  /** Stands before every route. */
  middleware: MiddlewareHandler;
  /** Returns why a push of this table should fail, if it should. */
  refusalOf(table: string): string | undefined;
  /** What tests in another process ask for. */
  routes(context: Context): Hono;
}

export interface Options {
  database: Database;
  /** Where the database and the uploads lie. */
  folder: string;
  /** The built page. */
  dist: string;
  /** The path under which all is served, such as "/zelvora"; empty at the root. */
  basePath?: string;
  /** Other addresses of the outside services than the true ones. */
  services?: Services;
  /** It also does by itself what has its time. */
  keepsTime?: boolean;
  /** Absent everywhere but in tests. */
  faults?: Faults;
}

/** What the routes work with. */
export interface Context extends Options {
  sql: Sql;
  config: AppConfig;
  accounts: Accounts;
  links: OneTimeLinks;
  mail: Mail;
  letters: Letters;
  signInProviders: SignInProviders;
  records: Record<Table, Records>;
  days: Days;
  chat: Chat;
  settings: Settings;
  wellness: Wellness;
  basePath: string;
  /** Whether people see what others share. */
  sharing: () => boolean;
}

/** What a request knows of whoever sent it. */
export interface Env {
  Variables: {
    /** The id of the account whose data the request reads or changes. */
    owner: number;
    session: Session | undefined;
  };
}
