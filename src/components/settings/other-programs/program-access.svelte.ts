import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import type { ServerError } from '@/app/server/request';
import { toggled } from '@/domain/lists';
import { translate, type TextKey } from '@/i18n';

/** The namespaces of the texts, which have the same keys. */
export type Texts = 'settings_api_tokens' | 'settings_webhooks';

interface Made {
  name: string;
  secret: string;
}

/**
 * A list of what an administrator has made for other programs, such as API tokens. Each entry has a
 * secret that is shown only once. The object exists as long as its section is open.
 */
export class ProgramAccess<Answer> {
  /** Undefined until the server has answered. */
  answer = $state.raw<Answer>();
  /** Why the list could not be loaded. */
  error = $state('');
  isOpen = $state(false);
  isCreating = $state(false);
  /** The scopes or events for the next entry, in the order in which they were chosen. */
  chosen = $state.raw<readonly string[]>([]);
  /** The new secret. It isn't stored anywhere else, so it is lost when the section is closed. */
  made = $state.raw<Made | null>(null);
  #isGone = false;

  constructor(
    readonly texts: Texts,
    private readonly read: () => Promise<Answer>,
    private readonly usual: string,
  ) {
    this.chosen = [usual];
    $effect(() => () => {
      this.#isGone = true;
      this.made = null;
    });
    void this.load();
  }

  load = async (): Promise<void> => {
    this.error = '';
    try {
      this.answer = await this.read();
    } catch (error) {
      const { status } = error as ServerError;
      const why = status ? translate(`${this.texts}.toast.load_failed`) : explain(error);
      if (this.answer) this.#complain(why);
      else this.error = why;
    }
  };

  /** Waits for a request, and shows an error if it fails. */
  async attempt<Done>(work: Promise<Done>, failed: TextKey): Promise<Done | undefined> {
    try {
      return await work;
    } catch (error) {
      const { reason, status } = error as ServerError;
      this.#complain(reason ?? (status ? translate(failed) : explain(error)));
      return undefined;
    }
  }

  /** Returns whether a new entry was made. */
  async create(work: () => Promise<Made>): Promise<boolean> {
    if (this.isCreating) return false;
    this.isCreating = true;
    const made = await this.attempt(work(), `${this.texts}.toast.create_failed`);
    this.isCreating = false;
    if (!made || this.#isGone) return false;
    this.made = made;
    this.isOpen = false;
    this.chosen = [this.usual];
    void this.load();
    return true;
  }

  toggle(choice: string): void {
    this.chosen = toggled(this.chosen, choice);
  }

  #complain(why: string): void {
    if (!this.#isGone) showError(why);
  }
}
