import { tableOf, type Item } from '../food-ref';

/** Finds the records on this device to which the ids in an export belong. */
export class ExportedIds<Ids> {
  readonly #here = new Map<string, Ids>();

  add(
    table: 'foods' | 'meals',
    { id, server_id }: { id?: unknown; server_id?: unknown },
    here: Ids,
  ) {
    if (id) this.#here.set(`${table} ${id}`, here);
    // In a server's export the only id is the server's.
    const there = server_id === undefined ? id : server_id;
    if (there) this.#here.set(`${table} on server ${there}`, here);
  }

  of(item: Item): Ids | undefined {
    const table = tableOf(item);
    return item.food_server_id
      ? this.#here.get(`${table} on server ${item.food_server_id}`)
      : this.#here.get(`${table} ${item.id}`);
  }

  /** Returns an entry and its ingredients with new references to foods. `link` makes each of them. */
  relink<Kind extends Item>(item: Kind, link: (item: Item, here?: Ids) => Item): Kind {
    const parts = '_splitItems' in item && item._splitItems;
    const linked = link(item, this.of(item)) as Kind;
    return Array.isArray(parts)
      ? { ...linked, _splitItems: parts.filter(Boolean).map((part) => this.relink(part, link)) }
      : linked;
  }
}
