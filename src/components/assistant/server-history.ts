import { settingPrefix } from '@/app/settings';
import {
  addToChatHistory,
  clearChatHistory,
  getChatHistory,
  hasChatHistory,
} from '@/data/api/assistant';
import { mergeHistory, readOldHistory, type ChatMessage } from './history';

/** An earlier version kept its conversations here. */
const OLD = 'hv:aiChatHistory';
/** Names whoever has cleared theirs while the server could not hear it. */
const CLEARED = 'zv:chatCleared';

interface Shown {
  messages: ChatMessage[];
}

/**
 * Keeps a conversation in step with the server's. All that is asked there is asked one after the other:
 * messages arrive in their order, and no answer is older than what was said before it.
 */
export class ServerHistory {
  /** Until then nobody knows how long the conversation is. */
  hasRead = false;
  #line: Promise<unknown> = Promise.resolve();
  #hasEnded = false;
  /** What was sent last may have arrived or not: the server's rows tell. */
  #isUnsure = true;
  #mustClear = localStorage.getItem(CLEARED) === settingPrefix();
  #willRead = false;

  constructor(readonly shown: Shown) {
    shown.messages = readOldHistory(localStorage.getItem(OLD));
  }

  /** Reads what others have said, and sends what hasn't arrived. */
  read = () => {
    if (this.#willRead) return;
    this.#willRead = true;
    this.#isUnsure = true;
    this.send();
  };

  send = () => void this.#next(this.#exchange);

  clear(): void {
    localStorage.removeItem(OLD);
    if (hasChatHistory()) localStorage.setItem(CLEARED, settingPrefix());
    this.#mustClear = true;
    this.send();
  }

  /** Nothing more goes out, not even what waits: the next person has a session of their own. */
  end(): void {
    this.#hasEnded = true;
  }

  #next(work: () => Promise<void>) {
    this.#line = this.#line.then(work).catch(() => (this.#isUnsure = true));
  }

  #exchange = async () => {
    this.#willRead = false;
    if (this.#hasEnded) return;
    if (!hasChatHistory()) return void (this.hasRead = true);
    if (this.#mustClear) {
      await clearChatHistory();
      localStorage.removeItem(CLEARED);
      this.#mustClear = false;
    }
    if (this.#isUnsure) {
      const rows = await getChatHistory();
      // Cleared meanwhile: these rows are on their way out.
      if (this.#hasEnded || this.#mustClear) return;
      this.hasRead = true;
      this.shown.messages = mergeHistory(rows, this.shown.messages);
      this.#isUnsure = false;
    }
    for (const message of this.shown.messages) {
      if (message.isKept) continue;
      if (this.#hasEnded || this.#mustClear) return;
      const { role, content } = message;
      await addToChatHistory({ role, content });
      message.isKept = true;
    }
    localStorage.removeItem(OLD);
  };
}
