import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { ZvApi } from '@/data/api';
import { accountGeneration } from '@/app/session';
import { favouritesFirst, inOrder } from '@/domain/catalogue-order';
import { searchOf, type Search } from '@/domain/catalogue-search';
import type { RowId } from '@/domain/ids';
import type { SharingStatus } from '@/domain/records';
import { translate } from '@/i18n';
import { TABS, type Found, type CatalogueRecord, type Tab } from './tabs';

/** One list, prepared so that it can be drawn and searched quickly. */
export interface CatalogueList {
  /** The records in the order in which they are listed while nothing is searched. */
  items: readonly Found[];
  search: Search<Found>;
}

function listOf(records: readonly Found[], { order }: Tab): CatalogueList {
  const sorted = inOrder(records, order.get());
  return { items: favouritesFirst(sorted), search: searchOf(sorted) };
}
const listsOf = (recordsOf: (tab: Tab, place: number) => readonly Found[]) =>
  new Map(TABS.map((tab, place) => [tab, listOf(recordsOf(tab, place), tab)]));

/**
 * Returns what others share. The server's list also contains the person's own records. They are
 * replaced by those of the library, which have this device's ids.
 */
function sharedOf(group: readonly CatalogueRecord[], own: readonly Found[]): Found[] {
  const ownById = new Map(
    own.map((record) => [record.server_id === undefined ? record.id : record.server_id, record]),
  );
  return group.flatMap((record) => (record._shared_by ? record : (ownById.get(record.id) ?? [])));
}

/**
 * The lists as they were last shown. The next screen starts with them until they are read again, unless
 * somebody else has signed in.
 */
interface Known {
  account: number;
  own: ReturnType<typeof listsOf>;
  sharing: SharingStatus;
}
let last: Known | undefined;
const lastLists = () => (last?.account === accountGeneration() ? last : undefined);

/** The person's own foods, meals and recipes, and what others share. */
export class Library {
  /** If another person signs in before an answer arrives, it still belongs to this account. */
  readonly #account = accountGeneration();
  #running = $state(0);
  readonly isLoading = $derived(this.#running > 0);
  /** Why the lists couldn't be read. */
  failure = $state('');
  readonly hasFailed = $derived(!!this.failure);
  /** Whether the lists were read. Before that an empty list doesn't mean that there are no records. */
  hasRead = $state(!!lastLists()?.own);
  #own = $state.raw(lastLists()?.own ?? listsOf(() => []));
  #group = $state.raw<readonly CatalogueRecord[][]>([]);
  readonly #shared = $derived(
    listsOf((tab, place) => sharedOf(this.#group[place] ?? [], this.own(tab).items)),
  );
  #sharing = $state.raw<SharingStatus>(lastLists()?.sharing ?? {});
  #loads = 0;
  #groupAsked = false;
  #groupFailed = false;

  own = (tab: Tab) => this.#own.get(tab)!;
  shared = (tab: Tab) => this.#shared.get(tab)!;
  countShared = ({ shares }: Tab) =>
    this.#sharing.sharing_enabled === true ? (this.#sharing[shares] ?? 0) : 0;

  #keep({ own = this.#own, sharing = this.#sharing }: Partial<Known>) {
    this.#own = own;
    this.#sharing = sharing;
    last = { account: this.#account, own, sharing };
  }

  async load(): Promise<void> {
    const turn = ++this.#loads;
    this.#running += 1;
    this.failure = '';
    if (this.#groupFailed) void this.loadShared();
    try {
      const records = await Promise.all(TABS.map((tab) => tab.own()));
      if (turn === this.#loads) this.#keep({ own: listsOf((_, place) => records[place]!) });
      this.hasRead = true;
    } catch (error) {
      console.warn('[foods] load error:', (error as Error).message);
      if (turn === this.#loads) this.failure = explain(error);
    }
    this.#running -= 1;
  }

  /** Hides records that are being deleted. The next load shows whether they really are. */
  hide(from: Tab, ids: readonly RowId[]) {
    this.#loads += 1;
    const left = (tab: Tab) =>
      this.own(tab).items.filter(({ id }) => tab !== from || !ids.includes(id!));
    this.#keep({ own: listsOf(left) });
  }

  async readSharing(): Promise<void> {
    try {
      this.#keep({ sharing: await ZvApi.getSharingStatus() });
    } catch {
      // What was known before is still used.
    }
  }

  /** Loads what others share when it is needed for the first time. If that fails, `load` tries again. */
  async loadShared(): Promise<void> {
    if (this.#groupAsked) return;
    this.#groupAsked = true;
    this.#groupFailed = false;
    this.#running += 1;
    try {
      this.#group = await Promise.all(TABS.map((tab) => tab.group()));
    } catch (error) {
      console.warn('[foods] group load error:', (error as Error).message);
      this.#groupAsked = false;
      this.#groupFailed = true;
      this.failure = explain(error);
      showError(translate('foods.toast.shared_not_loaded'));
    }
    this.#running -= 1;
  }
}
