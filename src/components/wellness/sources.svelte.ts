import { fromStore } from 'svelte/store';
import { getWay } from '@/app/runtime';
import { settings } from '@/app/settings';
import { isConnected, links, WATCH_PROVIDERS, syncDays, syncPhone } from '@/data/wellness';
import type { ReadingSource } from '@/domain/readings';
import type { DateKey } from '@/domain/records';
import { t } from '@/i18n';
import { readsHealthData } from '@/platform/health-connect';

/** A source of readings, with the texts for its button. */
export interface ReadingsDevice {
  id: ReadingSource | 'phone';
  name: string;
  /** The label of its button. */
  label: string;
  /** The label with the name of the account. */
  title: string;
  isSyncing: boolean;
  /** Whether syncing is impossible, because a phone reads its own health data only for today. */
  isOff: boolean;
  sync: () => Promise<unknown>;
}

const makers = Object.keys(WATCH_PROVIDERS) as ReadingSource[];

/** The sources that the person has connected. */
export class Sources {
  readonly #links = fromStore(links);
  readonly #t = fromStore(t);
  readonly #readsPhone = fromStore(settings.healthConnectEnabled);
  #isReadingPhone = $state(false);

  readonly isAnyLinked = $derived(
    makers.some((source) => isConnected(this.#links.current[source])),
  );
  /** Whether the server has returned the state of all sources. */
  readonly isKnown = $derived(
    getWay() === 'phone alone' || makers.every((source) => this.#links.current[source].status),
  );

  readonly #day: () => { date: DateKey; today: DateKey };
  constructor(day: () => { date: DateKey; today: DateKey }) {
    this.#day = day;
  }

  readonly #phone = $derived.by((): ReadingsDevice[] => {
    if (!readsHealthData() || !this.#readsPhone.current) return [];
    const label = this.#t.current('wellness_page.sync.health_connect');
    const { date, today } = this.#day();
    return [
      {
        id: 'phone',
        name: 'Health Connect',
        label,
        title: label,
        isSyncing: this.#isReadingPhone,
        isOff: date !== today,
        sync: () => this.#syncPhone(today),
      },
    ];
  });
  readonly all = $derived<ReadingsDevice[]>([
    ...this.#phone,
    ...makers.flatMap((source): ReadingsDevice[] => {
      const link = this.#links.current[source];
      if (!isConnected(link)) return [];
      const { name, account } = WATCH_PROVIDERS[source];
      const user = link.status && account(link.status);
      const label = this.#t.current(`wellness_page.sync.${source}`);
      return [
        {
          id: source,
          name,
          label,
          title: user ? this.#t.current(`wellness_page.sync.${source}_with_user`, { user }) : label,
          isSyncing: link.doing.includes('syncing'),
          isOff: false,
          sync: () => syncDays(source, this.#day().date),
        },
      ];
    }),
  ]);
  readonly isSyncing = $derived(this.all.some((source) => source.isSyncing));

  async #syncPhone(today: DateKey): Promise<void> {
    if (this.#isReadingPhone) return;
    this.#isReadingPhone = true;
    await syncPhone(today);
    this.#isReadingPhone = false;
  }

  /** Syncs the sources one after the other. Each shows its own result. */
  async syncAll(): Promise<void> {
    for (const { isSyncing, isOff, sync } of this.all) if (!isSyncing && !isOff) await sync();
  }
}
