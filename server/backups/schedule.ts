/*
 * Keeps the plan for automatic backups together with the outcome of the last run. Values from the
 * environment are checked once, at construction, and laid over the stored ones on each read. A
 * single one of them blocks `change` for all fields, while `note` still stores run results.
 */
import {
  isRhythm,
  usableRetention,
  usableTime,
  type BackupSchedule,
} from '@/domain/backup-schedule';
import type { Config } from '../config';
import { refuse } from '../input';

const NAMES = { schedule: 'BACKUP_SCHEDULE', time: 'BACKUP_TIME', retention: 'BACKUP_RETENTION' };
type Field = keyof typeof NAMES;
const FIELDS = Object.keys(NAMES) as Field[];

/**
 * `name` goes into the refusal, so that it tells which variable or field was unfit.
 */
const readers: { [Key in Field]: (value: unknown, name: string) => BackupSchedule[Key] } = {
  schedule: (value, name) =>
    isRhythm(value) ? value : refuse('server.backup_schedule', 400, { name }),
  time: (value, name) => usableTime(String(value)) ?? refuse('server.time_of_day', 400, { name }),
  retention: (value, name) =>
    usableRetention(value) ?? refuse('server.backup_count', 400, { name }),
};

/** Says when the server makes backups by itself. An administrator or the environment decides it. */
export class Schedule {
  readonly #fixed: Partial<BackupSchedule> = {};

  constructor(private readonly config: Config) {
    for (const field of FIELDS) {
      const value = process.env[NAMES[field]];
      if (value) Object.assign(this.#fixed, { [field]: readers[field](value, NAMES[field]) });
    }
  }

  read(): BackupSchedule {
    // An empty stored text reads as null, just like a missing one.
    const stored = (name: string) => this.config.get(`backup_${name}`) || null;
    return {
      schedule: readers.schedule(stored('schedule') ?? 'off', 'schedule'),
      time: stored('time') ?? '03:00',
      retention: Number(stored('retention') ?? 7),
      lastAutoRun: stored('lastAutoRun'),
      lastAutoError: stored('lastAutoError'),
      envLocked: Object.keys(this.#fixed).length > 0,
      ...this.#fixed,
    };
  }

  change(changes: Record<string, unknown>): BackupSchedule {
    if (this.read().envLocked) refuse('server.backups_by_environment', 409);
    // Names outside `FIELDS` are ignored, so a request can't set `lastAutoRun` here.
    const asked = FIELDS.filter((field) => field in changes);
    // All values are checked before any is stored, so that a refused request changes nothing.
    const read = asked.map((field) => [field, readers[field](changes[field], `"${field}"`)]);
    this.note(Object.fromEntries(read));
    return this.read();
  }

  note(values: Partial<BackupSchedule>): void {
    // The config holds texts: a retention of 7 is stored as '7', and `read` makes it a number
    // again.
    for (const [name, value] of Object.entries(values))
      this.config.set(`backup_${name}`, String(value));
  }
}
