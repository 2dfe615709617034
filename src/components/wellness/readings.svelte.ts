import { get } from 'svelte/store';
import { explain } from '@/app/server/explain';
import { fitbitFamilyEnabled, settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import { offlineState } from '@/data/offline';
import { READING_SOURCES, type Readings, type ReadingSource } from '@/domain/readings';
import type { DateKey } from '@/domain/records';
import { datesBetween } from '@/domain/series';
import { translate } from '@/i18n';

/**
 * Returns the sources that are switched on. A day is known as a whole only with the readings of all
 * of them.
 */
function enabledSources() {
  const { garminEnabled: garmin, withingsEnabled: withings } = settings;
  const isOn = { fitbit: get(fitbitFamilyEnabled), garmin: garmin.get(), withings: withings.get() };
  return READING_SOURCES.filter((source) => isOn[source]);
}

/** The readings of the days that were asked for. */
export class KnownReadings {
  current = $state.raw<Readings>({});
  #days = $state.raw<readonly DateKey[]>([]);
  #problems = $state.raw<Readonly<Record<DateKey, string | null>>>({});
  readonly #loads: Record<DateKey, number> = {};

  /** Whether a day was read, even if nothing was measured on it. */
  readonly has = (date: DateKey): boolean => this.#days.includes(date);

  /** Returns why the days from this one on couldn't be read the last time. Earlier readings are kept. */
  readonly problemFrom = (from: DateKey): string | null => this.#problems[from] ?? null;
  #note(from: DateKey, problem: string | null): void {
    this.#problems = { ...this.#problems, [from]: problem };
  }

  /** Reads days again because one source has new readings. Those of the other sources stay. */
  async refresh(source: ReadingSource, from: DateKey, to: DateKey): Promise<void> {
    try {
      this.#merge(await ZvApi.getReadings(from, to, [source]), datesBetween(from, to));
    } catch (error) {
      console.warn('[wellness] news could not be read:', (error as Error).message);
    }
  }

  #merge(news: Readings, dates: readonly DateKey[]): void {
    const merged = { ...this.current };
    for (const source of READING_SOURCES) {
      const days = news[source];
      if (!days) continue;
      const otherDays = Object.entries(merged[source] ?? {}).filter(
        ([date]) => !dates.includes(date),
      );
      merged[source] = { ...Object.fromEntries(otherDays), ...days };
    }
    this.current = merged;
  }

  /** Reads some days. If the same days are read several times at once, only the last answer counts. */
  async read(from: DateKey, to: DateKey): Promise<void> {
    const load = (this.#loads[from] = (this.#loads[from] ?? 0) + 1);
    try {
      const news = await ZvApi.getReadings(from, to);
      if (load !== this.#loads[from]) return;
      const dates = datesBetween(from, to);
      this.#merge(news, dates);
      const isWhole = !get(offlineState).online || enabledSources().every((source) => news[source]);
      this.#note(from, isWhole ? null : translate('wellness_page.readings_incomplete'));
      if (isWhole) this.#days = [...this.#days.filter((date) => !dates.includes(date)), ...dates];
    } catch (error) {
      if (load === this.#loads[from]) this.#note(from, explain(error));
    }
  }
}
