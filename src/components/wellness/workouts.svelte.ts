import { explain } from '@/app/server/explain';
import { ZvApi } from '@/data/api';
import { getRoute } from '@/data/api/wellness';
import { fetchWorkouts } from '@/data/wellness';
import type { DateKey } from '@/domain/records';
import { routeIn } from '@/domain/wellness/route';
import { workoutKey } from '@/domain/wellness/workouts';
import type { RecordedWorkout, RoutePoint } from '@/domain/wire';

/** The workouts of the days that were shown, and their routes. */
export class Workouts {
  #days = $state.raw<Record<DateKey, RecordedWorkout[]>>({});
  #problems = $state.raw<Readonly<Record<DateKey, string>>>({});
  /** Routes that were loaded here, because the next answer about the day may not contain them yet. */
  #routes = $state.raw<Record<string, RoutePoint[]>>({});
  #asked = $state.raw<readonly string[]>([]);
  /**
   * The routes that came with their workouts. Each is parsed only once, because a new list would
   * make the map draw again.
   */
  readonly #stored = new WeakMap<RecordedWorkout, RoutePoint[]>();
  #reads = 0;
  /** For each date, the number of the request whose answer is shown. */
  readonly #shown: Record<DateKey, number> = {};
  /** The dates for which the server is looking for new workouts. */
  #sought: readonly DateKey[] = [];
  #hasSought = false;

  /** Returns undefined for a day that was never read. */
  readonly on = (date: DateKey): RecordedWorkout[] | undefined => this.#days[date];

  /** Returns why a day's workouts aren't known. If they were read before, they are still shown. */
  readonly problemOn = (date: DateKey): string | null =>
    this.on(date) ? null : (this.#problems[date] ?? null);

  async read(date: DateKey): Promise<void> {
    const read = ++this.#reads;
    try {
      const workouts = await ZvApi.getWorkouts(date);
      if (read < (this.#shown[date] ?? 0)) return;
      this.#shown[date] = read;
      this.#days = { ...this.#days, [date]: workouts };
    } catch (error) {
      console.warn('[wellness] load workouts failed:', (error as Error).message);
      this.#problems = { ...this.#problems, [date]: explain(error) };
    }
  }

  /** Lets the server look for new workouts. A failure isn't shown, because nobody has asked for this. */
  async seek(date: DateKey): Promise<void> {
    if (this.#sought.includes(date)) return;
    this.#hasSought = true;
    this.#sought = [...this.#sought, date];
    try {
      await fetchWorkouts(date);
      await this.read(date);
    } catch (error) {
      console.warn('[wellness] sync workouts failed:', (error as Error).message);
    } finally {
      this.#sought = this.#sought.filter((one) => one !== date);
    }
  }
  /** Looks for workouts on the first day without any, because they may not have been fetched yet. */
  async seekFirst(date: DateKey): Promise<void> {
    if (!this.#hasSought) await this.seek(date);
  }

  readonly routeOf = (workout: RecordedWorkout): readonly RoutePoint[] => {
    const route =
      this.#routes[workoutKey(workout)] ?? this.#stored.get(workout) ?? routeIn(workout);
    this.#stored.set(workout, route);
    return route;
  };

  readonly isAsking = (workout: RecordedWorkout): boolean =>
    this.#asked.includes(workoutKey(workout));

  /** Loads the route of a workout. */
  async askRoute(workout: RecordedWorkout): Promise<void> {
    const key = workoutKey(workout);
    if (this.#asked.includes(key)) return;
    this.#asked = [...this.#asked, key];
    try {
      const route = routeIn({ gps_data: await getRoute(workout) });
      if (!route.length) return;
      this.#routes = { ...this.#routes, [key]: route };
      // The copy of this day that is stored for later has no route yet.
      void this.read(workout.date);
    } catch (error) {
      console.warn('[wellness] GPS fetch failed:', (error as Error).message);
    } finally {
      this.#asked = this.#asked.filter((one) => one !== key);
    }
  }
}
