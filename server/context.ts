import type { Services } from '@/domain/services';
import type { Accounts, Session } from './accounts';
import type { AppConfig } from './app-config';
import type { Chat } from './chat';
import type { Database, Sql } from './database';
import type { Days } from './days';
import type { Letters } from './letters';
import type { Mail } from './mail';
import type { OneTimeLinks } from './one-time-links';
import type { Providers } from './providers';
import type { Records } from './records';
import type { Settings } from './settings';
import type { madeUpWatches } from '../dev/made-up/routes/watches';
import type { Table } from './shapes';
import type { Faults } from '../tests/support/faults';
import type { Wellness } from './wellness';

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
  /** Made-up providers of watches and scales, for those who work on the app. */
  watches?: typeof madeUpWatches;
  /** It also does by itself what has its time. */
  keepsTime?: boolean;
  /** What tests may do to this server; absent everywhere else. */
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
  providers: Providers;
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
    /** Whose data it is about. */
    owner: number;
    session: Session | undefined;
  };
}
