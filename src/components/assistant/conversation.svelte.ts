import { untrack } from 'svelte';
import { get } from 'svelte/store';
import { afterSync } from '@/app/news';
import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import { onAccountChange } from '@/app/session';
import { acquireWakeLock } from '@/assistant';
import { answerTurn } from '@/assistant/turn';
import { translate } from '@/i18n';
import { deviceStorage } from '@/platform/browser-storage';
import { now } from '@/platform/clock';
import { Card } from './cards/card.svelte';
import { hasModel } from './has-model';
import { modelsWords, PICTURE, storedLine, type ChatMessage } from './history';
import { ServerHistory } from './server-history';

const SEEN = 'zv:chatSeenCount';

/** The question to the model about a picture that was sent without words. */
const QUESTION = 'What is this?';

/** The model gets this many messages of the conversation. */
const REMEMBERED = 20;

const pictureOf = (dataUrl: string) => {
  const [, mimeType = 'image/jpeg', base64 = ''] = /^data:([^;,]*)[^,]*,(.*)$/s.exec(dataUrl) ?? [];
  return { mimeType, base64 };
};

/** The person's conversation with the assistant: its messages, the draft, and the card that is shown. */
export class Conversation {
  isOpen = $state(false);
  messages = $state.raw<ChatMessage[]>([]);
  text = $state('');
  /** The picture for the next message, as a data URL. */
  picture = $state('');
  card = $state.raw<Card>();
  /** What the model is looking up, in words. */
  status = $state('');

  #turn = $state.raw<AbortController>();
  readonly isSending = $derived(!!this.#turn);
  #seen = $state(Number(deviceStorage.read(SEEN)) || 0);
  readonly hasNews = $derived(!this.isOpen && this.messages.length > this.#seen);
  /** Whether the last question failed, without anything having been logged. */
  #hasFailed = $state(false);
  readonly canRetry = $derived(
    this.#hasFailed && !this.isSending && this.messages.at(-1)?.role === 'user',
  );

  readonly #history = new ServerHistory(this);

  /**
   * Keeps the messages in step with the server until the person signs out. Returns a function that
   * ends this.
   */
  follow = () => {
    const ends = [onAccountChange(this.#leave), afterSync(this.#compare)];
    this.#history.read();
    return () => {
      for (const end of ends) end();
      this.#leave();
    };
  };
  readonly refresh = this.#history.read;

  /**
   * Nothing tells when messages are deleted on another device. So the whole conversation is read after
   * each sync, but only while somebody sees it, or until the server has everything.
   */
  #compare = () => {
    if (this.isOpen || this.#history.isUnsure) this.refresh();
  };

  #leave = () => {
    this.#history.end();
    this.#endTurn();
  };

  /** Marks all messages as seen while the panel is open, or when another device has cleared some. */
  see(): void {
    const { length } = this.messages;
    const isShorter = this.#history.hasRead && length < untrack(() => this.#seen);
    if (!this.isOpen && !isShorter) return;
    this.#seen = length;
    deviceStorage.write(SEEN, String(length));
  }

  send = () => {
    const text = this.text;
    if (this.ask(text)) this.text = '';
  };

  /** Returns whether the message was sent. */
  ask(words: string): boolean {
    const text = words.trim();
    if ((!text && !this.picture) || this.isSending) return false;
    if (!get(hasModel)) {
      showError(translate('kivo.errors.no_key'));
      return false;
    }
    this.#say({ role: 'user', content: text || PICTURE, at: now(), image: this.picture });
    this.picture = '';
    if (this.card?.outcome) this.card = undefined;
    void this.#answer();
    return true;
  }

  retry = () => void this.#answer();

  clear(): void {
    this.#endTurn();
    this.messages = [];
    this.card = undefined;
    this.#history.clear();
  }

  #say(message: ChatMessage): void {
    this.messages = [...this.messages, message];
    this.#history.send();
  }

  #endTurn(): void {
    this.#turn?.abort();
    this.#turn = undefined;
    this.#hasFailed = false;
    this.status = '';
  }

  async #answer(): Promise<void> {
    this.#endTurn();
    const turn = (this.#turn = new AbortController());
    const letSleep = await acquireWakeLock();
    try {
      const content = modelsWords(await this.#reply(turn.signal));
      if (!content) throw new Error(translate('settings_kivo.toast.empty_response'));
      this.#say({ role: 'assistant', content, at: now() });
    } catch (error) {
      if (turn.signal.aborted) return;
      this.#hasFailed = true;
      showError(explain(error) || translate('kivo.errors.failed'));
    } finally {
      void letSleep();
      if (this.#turn === turn) this.#turn = undefined;
    }
  }

  /** Asks the model. Rejects as soon as the turn is ended, even if the provider never answers. */
  #reply(signal: AbortSignal): Promise<string> {
    const during =
      <Value>(tell: (value: Value) => void) =>
      (value: Value) =>
        signal.aborted || tell(value);
    return new Promise((resolve, reject) => {
      signal.throwIfAborted();
      signal.addEventListener('abort', () => reject(signal.reason));
      answerTurn({
        messages: this.#question(),
        hasProposal: !!this.card && !this.card.outcome,
        signal,
        onStatus: during((text: string) => (this.status = text)),
        onWritten: during((line: string) => this.#say(storedLine(line))),
        onProposal: during((proposal) => (this.card = new Card(proposal))),
      }).then(resolve, reject);
    });
  }

  /** Returns the messages for the model. Only the last one includes its picture. */
  #question() {
    const messages = this.messages.slice(-REMEMBERED);
    return messages.map(({ role, content, image }, place) => {
      if (!image || place < messages.length - 1) return { role, text: content };
      return { role, text: content === PICTURE ? QUESTION : content, picture: pictureOf(image) };
    });
  }
}
