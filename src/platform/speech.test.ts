/*
 * Checks how listening in a browser ends: with words, with the empty text or with an error. Each
 * call of `listen` creates a fake recognizer, which the test reaches through `Recognizer.last` and
 * whose events it fires by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { listen, type SpeechError } from './speech';

/** Plays a browser's speech recognition. The test decides what happens. */
class Recognizer {
  static last: Recognizer;
  onstart = () => {};
  onresult = (_: object) => {};
  onerror = (_: object) => {};
  onend = () => {};
  start = vi.fn();
  stop = vi.fn();
  /**
   * Aborting reports an error at once, which `listen` turns into the empty text. `stop` reports
   * nothing, so a test must fire what follows.
   */
  abort = vi.fn(() => this.onerror({ error: 'aborted' }));
  constructor() {
    Recognizer.last = this;
  }
}
beforeEach(() => void vi.stubGlobal('webkitSpeechRecognition', Recognizer));
afterEach(() => vi.unstubAllGlobals());

test('speech that was recognised still arrives after the person has finished', async () => {
  const { words, finish } = listen('de-DE');
  finish();
  expect(Recognizer.last).toMatchObject({ lang: 'de-DE', continuous: false });
  expect(Recognizer.last.stop).toHaveBeenCalledOnce();
  Recognizer.last.onresult({ results: [[{ transcript: 'zwei Eier' }]] });
  expect(await words).toBe('zwei Eier');
});

test('a microphone that is allowed too late is switched off again', async () => {
  const { words, finish } = listen('en-US');
  finish();
  // The start comes after `finish`, so the recognizer has to be aborted, or it would go on
  // listening.
  Recognizer.last.onstart();
  expect(Recognizer.last.abort).toHaveBeenCalledOnce();
  expect(await words).toBe('');
});

test('silence is not an error but a refusal is, and some browsers can’t listen at all', async () => {
  const silent = listen('en-US');
  Recognizer.last.onerror({ error: 'no-speech' });
  expect(await silent.words).toBe('');

  const refused = listen('en-US');
  Recognizer.last.onerror({ error: 'not-allowed' });
  await expect(refused.words).rejects.toMatchObject({
    reason: 'failed',
    message: 'not-allowed',
  } satisfies Partial<SpeechError>);

  // The class is looked up at each call of `listen`, so removing it works even after the import.
  vi.stubGlobal('webkitSpeechRecognition', undefined);
  await expect(listen('en-US').words).rejects.toMatchObject({ reason: 'missing' });
});
