import { explain } from '@/app/server/explain';
import { ZvApi } from '@/data/api';
import { getRoute } from '@/data/api/wellness';
import { fetchWorkouts } from '@/data/wellness';
import type { DateKey } from '@/domain/records';
import { routeIn } from '@/domain/wellness/route';
import { workoutKey } from '@/domain/wellness/workouts';
import type { RecordedWorkout, RoutePoint } from '@/domain/wire';

/** The workouts of the days that were looked at, and their routes. */
export class Workouts {
  #days = $state.raw<Record<DateKey, RecordedWorkout[]>>({});
  #problems = $state.raw<Readonly<Record<DateKey, string>>>({});
  /** Fetched here: the next reading of the day may not have them yet. */
  #routes = $state.raw<Record<string, RoutePoint[]>>({});
  #asked = $state.raw<readonly string[]>([]);
  /** As they came with their day, taken apart once: a map is drawn anew for every other list. */
  readonly #stored = new WeakMap<RecordedWorkout, RoutePoint[]>();
  #reads = 0;
  /** The reading that each day shows. */
  readonly #shown: Record<DateKey, number> = {};
  /** Days that the server is looking for. */
  #sought: readonly DateKey[] = [];
  #hasSought = false;

  /** undefined for a day that was never read. */
  readonly on = (date: DateKey): RecordedWorkout[] | undefined => this.#days[date];

  /** Why nothing is known of a day's workouts. What was read once stays. */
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

  /** Has the server look for new ones. Nobody asked for it, so nobody is told of a failure. */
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
  /** The first day without any may only not have been fetched yet. */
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

  /** However late it comes, a route belongs to its workout. */
  async askRoute(workout: RecordedWorkout): Promise<void> {
    const key = workoutKey(workout);
    if (this.#asked.includes(key)) return;
    this.#asked = [...this.#asked, key];
    try {
      const route = routeIn({ gps_data: await getRoute(workout) });
      if (!route.length) return;
      this.#routes = { ...this.#routes, [key]: route };
      // The day as it is kept for later has no route yet.
      void this.read(workout.date);
    } catch (error) {
      console.warn('[wellness] GPS fetch failed:', (error as Error).message);
    } finally {
      this.#asked = this.#asked.filter((one) => one !== key);
    }
  }
}
