import { Plugin } from '../plugin';

type Answer = 'granted' | 'denied';
interface Session {
  resolve(answer: { status: string; matches: string[] }): void;
  reject(error: Error): void;
}

/** The phone's speech service. It hears what a test says while it listens. */
export class SpeechRecognition extends Plugin {
  readonly name = 'SpeechRecognition';
  /** The person's answer when they are asked, at once or later. */
  permission: Answer | Promise<Answer> = 'granted';
  /** What somebody is saying at the moment. If it is empty, there is silence. */
  sentence = '';
  language = '';
  #isAllowed = false;
  #session?: Session;

  get isListening() {
    return !!this.#session;
  }

  readonly methods = {
    available: () => ({ available: true }),
    checkPermissions: () => ({ speechRecognition: this.#isAllowed ? 'granted' : 'prompt' }),
    requestPermissions: async () => {
      const speechRecognition = await this.permission;
      this.#isAllowed = speechRecognition === 'granted';
      return { speechRecognition };
    },
    start: ({ language }: { language: string }) =>
      new Promise((resolve, reject) => {
        if (!this.#isAllowed) return reject(new Error('Missing permission'));
        if (this.#session) return reject(new Error('Speech recognition is already running.'));
        this.language = language;
        this.#session = { resolve, reject };
      }),
    stop: () => this.pause(),
  };

  /** Somebody pauses, and the service ends by itself. */
  pause(): void {
    const session = this.#session;
    this.#session = undefined;
    if (this.sentence) session?.resolve({ status: 'success', matches: [this.sentence] });
    else session?.reject(new Error('No match'));
  }
}
