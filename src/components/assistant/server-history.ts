import { settingPrefix } from '@/app/settings';
import {
  addToChatHistory,
  clearChatHistory,
  getChatHistory,
  hasChatHistory,
} from '@/data/api/assistant';
import { oneByOne } from '@/domain/one-by-one';
import { deviceStorage } from '@/platform/browser-storage';
import { mergeHistory, readOldHistory, type ChatMessage } from './history';

/** An earlier version stored the conversation under this key. */
const OLD = 'hv:aiChatHistory';
/** If a conversation was cleared while the server was away, its owner is stored under this key. */
const CLEARED = 'zv:chatCleared';

interface Shown {
  messages: ChatMessage[];
}

/**
 * Keeps a conversation in step with the server's. Its requests wait for each other, so that
 * messages arrive in order and no answer is outdated.
 */
export class ServerHistory {
  /** Whether the server's messages were read. Before that the length of the conversation is unknown. */
  hasRead = false;
  readonly #inTurn = oneByOne();
  #hasEnded = false;
  /**
   * Whether the server may have messages that aren't known here, or has one without having
   * confirmed it. Then all are read again.
   */
  isUnsure = true;
  #mustClear = deviceStorage.read(CLEARED) === settingPrefix();
  #willRead = false;

  constructor(readonly shown: Shown) {
    shown.messages = readOldHistory(deviceStorage.read(OLD));
  }

  /** Reads new messages from other devices, and sends those that haven't arrived. */
  read = () => {
    if (this.#willRead) return;
    this.#willRead = true;
    this.isUnsure = true;
    this.send();
  };

  send = () => void this.#inTurn(this.#exchange).catch(() => (this.isUnsure = true));

  clear(): void {
    deviceStorage.write(OLD, null);
    if (hasChatHistory()) deviceStorage.write(CLEARED, settingPrefix());
    this.#mustClear = true;
    this.send();
  }

  /**
   * Stops sending. Messages that still wait aren't sent either, because the next requests would
   * belong to another person's session.
   */
  end(): void {
    this.#hasEnded = true;
  }

  #exchange = async () => {
    this.#willRead = false;
    if (this.#hasEnded) return;
    if (!hasChatHistory()) return void (this.hasRead = true);
    if (this.#mustClear) {
      await clearChatHistory();
      deviceStorage.write(CLEARED, null);
      this.#mustClear = false;
    }
    if (this.isUnsure) {
      const rows = await getChatHistory();
      // The conversation was cleared meanwhile, so these messages are outdated.
      if (this.#hasEnded || this.#mustClear) return;
      this.hasRead = true;
      this.shown.messages = mergeHistory(rows, this.shown.messages);
      this.isUnsure = false;
    }
    for (const message of this.shown.messages) {
      if (message.isKept) continue;
      if (this.#hasEnded || this.#mustClear) return;
      const { role, content } = message;
      await addToChatHistory({ role, content });
      message.isKept = true;
    }
    deviceStorage.write(OLD, null);
  };
}
