import { addDays, localDateStr } from '@/domain/dates';
import { recordsOfDay, totalOfDay, type MadeUpRecord } from '../../made-up/phone-records';
import { JsonFile } from '../json-file';
import { Plugin } from '../plugin';

interface Asked {
  type: string;
  start: string;
  end: string;
}

/** The phone's store of health data. Its data are made up. */
export class HealthConnect extends Plugin {
  readonly name = 'HealthConnect';
  availability = 'Available';
  /** Returns whether the person allows a type when they are asked. */
  allows = (_type: string) => true;
  /** Record types that this phone has never heard of. */
  unknown: string[] = [];
  /** Requests for records wait for this. */
  ready: Promise<unknown> = Promise.resolve();
  /** Some phones return records of a single moment as texts. */
  speaksInTexts = false;
  /** The types that the person was asked for, each time. */
  readonly asked: string[][] = [];
  readonly #granted = new JsonFile<true>(this.device.file('health-permissions.json'));

  readonly methods = {
    checkAvailability: () => ({ availability: this.availability }),
    getGrantedPermissions: () => ({ read: [...this.#granted.keys()], write: [] }),
    requestPermissions: ({ read }: { read: string[] }) => {
      const strange = read.find((type) => this.unknown.includes(type));
      if (strange) throw new Error(`Unexpected RecordType: ${strange}`);
      this.asked.push(read);
      for (const type of read.filter(this.allows)) this.#granted.set(type, true);
    },
    revokePermissions: () => this.#granted.clear(),
    readRecords: async (asked: Asked) => {
      await this.#check(asked);
      const begins = ({ startTime }: MadeUpRecord) =>
        startTime >= asked.start && startTime < asked.end;
      const isOver = ({ endTime }: MadeUpRecord) => endTime <= new Date().toISOString();
      const found = this.#days(asked)
        .flatMap((date) => recordsOfDay(asked.type, date))
        .filter((record) => begins(record) && isOver(record));
      return { records: found.map((record) => this.#say(asked.type, record)) };
    },
    aggregateRecords: async (asked: Asked & { groupBy: 'day' }) => {
      await this.#check(asked);
      const aggregates = this.#days(asked).flatMap((date) => {
        const value = totalOfDay(asked.type, date, new Date());
        return value === undefined ? [] : [{ startTime: `${date}T00:00`, value }];
      });
      return { aggregates };
    },
  };

  /** Allows these types without a question, as on a phone that has asked before. */
  grant(...types: string[]): void {
    for (const type of types) this.#granted.set(type, true);
  }

  async #check({ type }: Asked): Promise<void> {
    await this.ready;
    if (!this.#granted.has(type)) throw new Error(`SecurityException: no permission for ${type}`);
  }

  /** Returns the days of a request. A night belongs to the day on which it ends. */
  #days({ start, end }: Asked): string[] {
    const last = localDateStr(new Date(Date.parse(end) - 1));
    const days: string[] = [];
    for (let day = localDateStr(new Date(start)); day <= last; day = addDays(day, 1))
      days.push(day);
    return days;
  }

  #say(type: string, { startTime, endTime, fields, text }: MadeUpRecord): object | string {
    if (text && this.speaksInTexts) return `${type}Record(time=${startTime}, ${text})`;
    return text ? fields : { startTime, endTime, ...fields };
  }
}
