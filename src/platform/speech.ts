import { SpeechRecognition } from '@capgo/capacitor-speech-recognition';
import { translate } from '@/i18n';
import { isNative } from './native';

/**
 * Why listening has failed: the device can't do it, the person has refused, it didn't start, or it
 * broke off.
 */
export class SpeechError extends Error {
  constructor(
    readonly reason: 'missing' | 'refused' | 'start' | 'failed',
    message = translate('food_editor.toast.unknown_error'),
  ) {
    super(message);
  }
}

/** The recognition of one spoken sentence. */
export interface Listening {
  /** The words, or the empty text if nothing was heard. Rejects with a `SpeechError`. */
  words: Promise<string>;
  /** Ends listening. What was heard so far still counts. */
  finish(): void;
  /** Ends listening and ignores the words. */
  drop(): void;
}

/** The phone's messages if it has heard nothing. */
const SILENCE = /^(No match|No speech input|Recognition stopped before final results)/;

/** Resolves when the last recognition has ended, because a phone can run only one at a time. */
let before: Promise<unknown> = Promise.resolve();

function listenOnPhone(language: string): Listening {
  let isOver = false;
  let stop = () => {};

  async function isAllowed() {
    try {
      const known = await SpeechRecognition.checkPermissions();
      const { speechRecognition } =
        known.speechRecognition === 'granted'
          ? known
          : await SpeechRecognition.requestPermissions();
      return speechRecognition === 'granted';
    } catch (error) {
      throw new SpeechError('missing', (error as Error).message);
    }
  }
  async function listen(): Promise<string> {
    if (!(await isAllowed())) throw new SpeechError('refused');
    await before;
    // The person has released the button to answer the question for permission.
    if (isOver) return '';
    const heard = SpeechRecognition.start({
      language,
      maxResults: 1,
      partialResults: false,
      popup: false,
      prompt: translate('smart_log.speech_prompt'),
    });
    before = heard.catch(() => {});
    stop = () => void SpeechRecognition.stop().catch(() => {});
    try {
      return (await heard).matches?.[0] ?? '';
    } catch (error) {
      const { message } = error as Error;
      if (SILENCE.test(message)) return '';
      throw new SpeechError('failed', message || undefined);
    }
  }
  const end = () => {
    isOver = true;
    stop();
  };
  return { words: listen(), finish: end, drop: end };
}

/** The browser's speech recognition, for which TypeScript has no types yet. */
interface Recognizer {
  continuous: boolean;
  interimResults: boolean;
  lang: string;
  onstart: () => void;
  onresult: (event: { results: SpeechRecognitionResultList }) => void;
  onerror: (event: { error?: string }) => void;
  onend: () => void;
  start(): void;
  stop(): void;
  abort(): void;
}
type Browser = Partial<
  Record<'SpeechRecognition' | 'webkitSpeechRecognition', new () => Recognizer>
>;

const recognizerClass = () => {
  const { SpeechRecognition, webkitSpeechRecognition } = globalThis as Browser;
  return SpeechRecognition ?? webkitSpeechRecognition;
};

function listenInBrowser(language: string): Listening {
  const Recognizer = recognizerClass();
  if (!Recognizer)
    return { words: Promise.reject(new SpeechError('missing')), finish() {}, drop() {} };
  const recognizer = new Recognizer();
  recognizer.continuous = false;
  recognizer.interimResults = false;
  recognizer.lang = language;
  let isOver = false;
  const words = new Promise<string>((resolve, reject) => {
    // The browser asks for the microphone first, and the person may have released the button by now.
    recognizer.onstart = () => isOver && recognizer.abort();
    recognizer.onresult = ({ results }) => resolve(results[0]?.[0]?.transcript ?? '');
    recognizer.onend = () => resolve('');
    recognizer.onerror = ({ error }) => {
      if (error === 'aborted' || error === 'no-speech') resolve('');
      else reject(new SpeechError('failed', error || undefined));
    };
    try {
      recognizer.start();
    } catch (error) {
      reject(new SpeechError('start', (error as Error).message));
    }
  });
  const end = (how: 'stop' | 'abort') => () => {
    isOver = true;
    recognizer[how]();
  };
  return { words, finish: end('stop'), drop: end('abort') };
}

/** Listens until the person pauses, or until it is ended. */
export const listen: (language: string) => Listening = isNative ? listenOnPhone : listenInBrowser;

export async function canListen(): Promise<boolean> {
  if (!isNative) return !!recognizerClass();
  try {
    return (await SpeechRecognition.available()).available;
  } catch {
    return false;
  }
}
