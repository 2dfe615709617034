import { get } from 'svelte/store';
import { explain } from '@/app/server/explain';
import { fitbitFamilyEnabled, settings } from '@/app/settings';
import { ZvApi } from '@/data/api';
import { offlineState } from '@/data/offline';
import { READING_SOURCES, type Readings, type ReadingSource } from '@/domain/readings';
import type { DateKey } from '@/domain/records';
import { datesBetween } from '@/domain/series';
import { translate } from '@/i18n';

/** The sources that are switched on: without their readings the day isn't known whole. */
function wanted() {
  const { garminEnabled: garmin, withingsEnabled: withings } = settings;
  const isOn = { fitbit: get(fitbitFamilyEnabled), garmin: garmin.get(), withings: withings.get() };
  return READING_SOURCES.filter((source) => isOn[source]);
}

/** What was measured on the days that were asked for. */
export class KnownReadings {
  current = $state.raw<Readings>({});
  #days = $state.raw<readonly DateKey[]>([]);
  #problems = $state.raw<Readonly<Record<DateKey, string | null>>>({});
  readonly #loads: Record<DateKey, number> = {};

  /** An empty day was read, too. */
  readonly has = (date: DateKey): boolean => this.#days.includes(date);

  /** Why the days from this one on could not be read the last time. What was there stays. */
  readonly problemFrom = (from: DateKey): string | null => this.#problems[from] ?? null;
  #note(from: DateKey, problem: string | null): void {
    this.#problems = { ...this.#problems, [from]: problem };
  }

  /** Reads days again for a source that has news of them; whatever is known of the others stays. */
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
      const others = Object.entries(merged[source] ?? {}).filter(([date]) => !dates.includes(date));
      merged[source] = { ...Object.fromEntries(others), ...days };
    }
    this.current = merged;
  }

  /** Of several readings of the same days the last one counts. */
  async read(from: DateKey, to: DateKey): Promise<void> {
    const load = (this.#loads[from] = (this.#loads[from] ?? 0) + 1);
    try {
      const news = await ZvApi.getReadings(from, to);
      if (load !== this.#loads[from]) return;
      const dates = datesBetween(from, to);
      this.#merge(news, dates);
      const isWhole = !get(offlineState).online || wanted().every((source) => news[source]);
      this.#note(from, isWhole ? null : translate('wellness_page.readings_incomplete'));
      if (isWhole) this.#days = [...this.#days.filter((date) => !dates.includes(date)), ...dates];
    } catch (error) {
      if (load === this.#loads[from]) this.#note(from, explain(error));
    }
  }
}
