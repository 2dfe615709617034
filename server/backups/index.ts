import { rmSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { isBackupDue, type BackupSchedule } from '@/domain/backup-schedule';
import { HOUR } from '@/domain/lengths-of-time';
import { oneByOne } from '@/domain/one-by-one';
import type { Context } from '../context';
import { Sql } from '../database';
import { refuse } from '../input';
import { sealSettings } from '../settings';
import { noticeLostKeys } from '../starts';
import { packBackup, unpackBackup } from './archive';
import { restoreBackup } from './go-back';
import { Schedule } from './schedule';

export interface StoredBackup {
  filename: string;
  createdAt: string;
  /** In bytes. */
  size: number;
}

const NAME = /^[\w.-]+\.zip$/;
/** The names of scheduled backups begin with this. Only these are deleted automatically. */
const AUTO = 'zelvora-backup-auto-';

/** The backups of all data, which the server keeps in a folder of its own. */
export class Backups {
  readonly schedule: Schedule;
  readonly #folder: string;
  readonly #unfinished: string;
  /** Backups and restores read or write everything, so they run one after the other. */
  readonly #inTurn = oneByOne();
  #triedAt = -Infinity;

  constructor(private readonly context: Pick<Context, 'config' | 'folder' | 'sql'>) {
    this.schedule = new Schedule(context.config);
    this.#folder = join(context.folder, 'backups');
    this.#unfinished = join(this.#folder, 'unfinished');
    // If the server was killed during a backup, its files are still there.
    rmSync(this.#unfinished, { recursive: true, force: true });
  }

  /** Returns all backups, the newest first. */
  async list(): Promise<StoredBackup[]> {
    const names = await readdir(this.#folder).catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') return [];
      throw error;
    });
    const backups = await Promise.all(
      names
        .filter((name) => NAME.test(name))
        .map(async (filename) => {
          const { mtime, size } = await stat(join(this.#folder, filename));
          return { filename, createdAt: mtime.toISOString(), size };
        }),
    );
    return backups.sort((one, other) => other.createdAt.localeCompare(one.createdAt));
  }

  /** Returns the path of a backup. */
  async find(name: string): Promise<string> {
    const backup = (await this.list()).find(({ filename }) => filename === name);
    return backup ? join(this.#folder, backup.filename) : refuse('server.backup_gone', 404);
  }

  create = ({ isAutomatic = false } = {}): Promise<string> =>
    this.#inTurn(() =>
      this.work(async (work) => {
        const path = await packBackup(this.context.folder, work);
        const stamp = new Date().toISOString().replace(/[:.]/g, '-').slice(0, 19);
        const name = `${isAutomatic ? AUTO : 'zelvora-backup-'}${stamp}.zip`;
        await rename(path, join(this.#folder, name));
        return name;
      }),
    );

  async remove(name: string): Promise<void> {
    await rm(await this.find(name));
  }

  /** Restores a backup. If this fails, everything stays as it is. */
  restore = (path: string): Promise<void> =>
    this.#inTurn(() =>
      this.work(async (work) => {
        const { folder } = this.context;
        const { database } = this.context.sql;
        const copy = await unpackBackup(path, database, folder, work);
        const sql = new Sql(database);
        sql.run('ATTACH ? AS old', copy);
        try {
          // A backup of an earlier version holds keys in plain text. They must never get into this database's file.
          sealSettings(sql, this.context.config.secrets, 'old');
          restoreBackup(sql);
          noticeLostKeys(this.context.config);
        } finally {
          database.exec('DETACH old');
        }
      }),
    );

  /** Runs some work with a folder for temporary files, which is deleted afterwards. */
  async work<Result>(work: (folder: string) => Promise<Result>): Promise<Result> {
    await mkdir(this.#unfinished, { recursive: true, mode: 0o700 });
    const folder = await mkdtemp(join(this.#unfinished, 'work-'));
    return work(folder).finally(() => rm(folder, { recursive: true, force: true }));
  }

  /**
   * Makes a backup if one is due. This is called every minute. After a failure it waits for an
   * hour.
   */
  async createIfDue(now = new Date()): Promise<void> {
    const plan: BackupSchedule = this.schedule.read();
    if (!isBackupDue(plan, now) || now.getTime() - this.#triedAt < HOUR) return;
    this.#triedAt = now.getTime();
    try {
      await this.create({ isAutomatic: true });
      this.schedule.note({ lastAutoRun: now.toISOString(), lastAutoError: '' });
      const automatic = (await this.list()).filter(({ filename }) => filename.startsWith(AUTO));
      for (const { filename } of automatic.slice(plan.retention)) await this.remove(filename);
    } catch (error) {
      console.error('[backup] the scheduled backup failed:', error);
      this.schedule.note({ lastAutoError: (error as Error).message });
    }
  }
}
