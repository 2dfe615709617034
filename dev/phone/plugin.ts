import type { Device } from './device';

/** One of the phone's services, with the methods that the page's plugin calls. */
export abstract class Plugin {
  /** The name by which the page calls the plugin. */
  abstract readonly name: string;
  /** The methods that the page can call. They begin in the order of the calls. */
  abstract readonly methods: Record<string, (options: never) => unknown>;

  /** The events that are kept until the page listens. All others are lost if it doesn't listen yet. */
  readonly patient: readonly string[] = [];
  readonly #listeners = new Map<string, { event: string; send: (json: string) => void }>();
  #unheard: { event: string; json: string }[] = [];

  constructor(protected readonly device: Device) {}

  emit(event: string, data: object = {}): void {
    const json = JSON.stringify(data);
    const listeners = [...this.#listeners.values()].filter((each) => each.event === event);
    if (!listeners.length && this.patient.includes(event)) this.#unheard.push({ event, json });
    for (const { send } of listeners) send(json);
  }

  listen(event: string, listener: string, send: (json: string) => void): void {
    this.#listeners.set(listener, { event, send });
    for (const each of this.#unheard) if (each.event === event) send(each.json);
    this.#unheard = this.#unheard.filter((each) => each.event !== event);
  }

  unlisten(listener: string): void {
    this.#listeners.delete(listener);
  }

  forgetListeners(): void {
    this.#listeners.clear();
  }

  /** Called when the phone is switched off. */
  close(): void {}
}
