import type { Component } from 'svelte';
import { showError } from '@/app/notices';
import { translate } from '@/i18n';

/**
 * The sheets of a screen, each fetched when it first shows. A sheet takes what it is about as `about`:
 * null while it is closed.
 */
export type SheetTable = Record<string, () => Promise<{ default: Component<{ about: never }> }>>;

type About<Load> = Load extends () => Promise<{ default: Component<infer Props> }>
  ? Props extends { about: infer About }
    ? NonNullable<About>
    : never
  : never;

/** What lies over a screen, one thing at a time. `SheetHost` draws it. */
export class Sheets<Table extends SheetTable> {
  readonly #table: Table;
  #shown = $state.raw<{ kind: keyof Table; about: unknown } | null>(null);
  #views = $state.raw<[keyof Table, Component<{ about: unknown }>][]>([]);

  constructor(table: Table) {
    this.#table = table;
  }

  open<Kind extends keyof Table>(kind: Kind, about: About<Table[Kind]>) {
    const shown = { kind, about };
    this.#shown = shown;
    this.prepare(kind).catch((error: Error) => {
      console.error('[app] sheet not loaded:', error.message);
      if (this.#shown !== shown) return;
      this.close();
      showError(translate('common.errors.cant_reach_server'));
    });
  }
  readonly close = () => {
    this.#shown = null;
  };

  /** Fetches the code of a sheet that will soon be opened. */
  async prepare(kind: keyof Table): Promise<void> {
    const { default: View } = await this.#table[kind]!();
    if (this.#views.some(([known]) => known === kind)) return;
    this.#views = [...this.#views, [kind, View as Component<{ about: unknown }>]];
  }

  /** A sheet that was open before stays in the list, so that it can close with an animation. */
  readonly views = $derived(
    this.#views.map(([kind, View]) => ({
      kind,
      View,
      about: this.#shown?.kind === kind ? this.#shown.about : null,
    })),
  );
}
