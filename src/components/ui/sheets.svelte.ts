import type { Component } from 'svelte';
import { reportMissingCode } from './missing-code';

/**
 * The sheets of a screen. The code of each is loaded when it is needed for the first time. A sheet
 * gets its content as `about`, which is null while it is closed.
 */
export type SheetTable = Record<string, () => Promise<{ default: Component<{ about: never }> }>>;

type About<Load> = Load extends () => Promise<{ default: Component<infer Props> }>
  ? Props extends { about: infer About }
    ? NonNullable<About>
    : never
  : never;

/** The sheets over a screen, of which one can be open. `SheetHost` draws them. */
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
      reportMissingCode(error);
    });
  }
  readonly close = () => {
    this.#shown = null;
  };

  /** Loads the code of a sheet that will soon be opened. */
  async prepare(kind: keyof Table): Promise<void> {
    const { default: View } = await this.#table[kind]!();
    if (this.#views.some(([known]) => known === kind)) return;
    this.#views = [...this.#views, [kind, View as Component<{ about: unknown }>]];
  }

  /** A sheet that was open stays in this list, so that it can close with an animation. */
  readonly views = $derived(
    this.#views.map(([kind, View]) => ({
      kind,
      View,
      about: this.#shown?.kind === kind ? this.#shown.about : null,
    })),
  );
}
