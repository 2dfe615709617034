/*
 * Plays a long press on the face with a simulated phone: `start`, `move` and `end` stand for the
 * finger, and `speech` for what the microphone hears. `understand` is mocked, so the tests cover
 * the recording, its cancelling and the messages, but not the search for foods.
 */
import { expect, test, vi } from 'vitest';
import { get } from 'svelte/store';
import { startPhone } from '../../../../dev/phone/in-process';
import { openWindow } from '../../../../dev/phone/window';

const understand = vi.fn();
// Vitest hoists this call above the imports. The factory can still use the constant above, because
// it runs only when `./understand` is first imported, which `VoiceLog` does while logging.
vi.mock('./understand', () => ({ understand }));

/** Starts a phone on which somebody can log by holding the face. */
async function open() {
  const { phone } = startPhone();
  openWindow({ online: true, visible: true });
  // Finds no food by default, so a logged sentence ends in a message that quotes it.
  understand.mockReset().mockImplementation(async (text: string) => ({ text, matches: [] }));
  const { VoiceLog } = await import('./voice-log.svelte');
  const { toasts } = await import('@/app/notices');
  const voice = new VoiceLog();
  const heard = () => vi.waitFor(() => expect(phone.speech.isListening).toBe(true));
  const told = (text: string) =>
    vi.waitFor(() => expect(get(toasts).map(({ message }) => message)).toContain(text));
  // Leaves time for something that must not happen, which `waitFor` can't check.
  const later = () => new Promise((resolve) => setTimeout(resolve, 50));
  return { ...phone, phone, voice, heard, told, later };
}

test('after a pause the app stops listening, and logs only when the finger is lifted', async () => {
  const { speech, voice, heard, told, haptics } = await open();
  speech.sentence = 'two eggs';
  voice.start();
  await heard();
  speech.pause();
  await vi.waitFor(() => expect(voice.hint).toBe('"two eggs" — release to log'));
  expect(understand).not.toHaveBeenCalled();
  voice.end(false);
  await told('Couldn\'t find any food in "two eggs"');
  expect(haptics.pulses).toEqual(['MEDIUM', 'LIGHT']);

  voice.start();
  await heard();
  speech.sentence = '';
  voice.end(false);
  await told("Didn't catch that — try again");
});

test.each(['before', 'after'])('sliding away %s the pause cancels the recording', async (when) => {
  const { speech, voice, heard, later, haptics } = await open();
  speech.sentence = 'two eggs';
  voice.start();
  await heard();
  if (when === 'after') speech.pause();
  voice.move(90);
  // The limit is 100 pixels: 90 is still near, 120 crosses it and vibrates once, and 130 adds
  // nothing. The other two pulses come from the start and the end.
  voice.move(120);
  voice.move(130);
  expect(voice.hint).toBe('✕ Release to cancel');
  voice.end(false);
  await later();
  expect(speech.isListening).toBe(false);
  expect(understand).not.toHaveBeenCalled();
  expect(haptics.pulses).toEqual(['MEDIUM', 'LIGHT', 'LIGHT']);
});

test('the microphone doesn’t switch on if the finger was lifted before', async () => {
  const { speech, voice } = await open();
  let allow: (answer: 'granted') => void = () => {};
  // The answer to the permission request is held back until after the finger is lifted.
  speech.permission = new Promise((resolve) => (allow = resolve));
  voice.start();
  voice.end(false);
  allow('granted');
  await vi.waitFor(() => expect(voice.isReading).toBe(false));
  expect(speech.isListening).toBe(false);
});

test('a new sentence drops the one that a slow model still looks up', async () => {
  const { speech, voice, heard, told, later } = await open();
  let answer = () => {};
  // This answer ignores the signal and comes only when `answer()` is called, like that of a slow
  // model.
  understand.mockImplementationOnce(
    (text: string) => new Promise((resolve) => (answer = () => resolve({ text, matches: [] }))),
  );
  const say = async (sentence: string) => {
    speech.sentence = sentence;
    voice.start();
    await heard();
    voice.end(false);
    await vi.waitFor(() => expect(understand).toHaveBeenCalledWith(sentence, expect.anything()));
  };
  await say('two eggs');
  expect(voice.isReading).toBe(true);
  await say('toast');
  // Starting the second recording has aborted the look-up of the first sentence, so its late
  // answer below must show nothing.
  expect(understand.mock.calls.map(([, { aborted }]) => aborted)).toEqual([true, false]);
  await told('Couldn\'t find any food in "toast"');
  answer();
  await later();
  const { toasts } = await import('@/app/notices');
  expect(JSON.stringify(get(toasts))).not.toContain('eggs');
});

test('after a failed search people needn’t say it again', async () => {
  const { speech, voice, heard, told } = await open();
  // Replaces the opening of the sheet, so that only its arguments are checked.
  const show = vi.spyOn(voice.sheets, 'open').mockReturnValue(undefined);
  understand.mockRejectedValue(new Error('No connection'));
  speech.sentence = 'two eggs';
  voice.start();
  await heard();
  voice.end(false);
  await told('Smart Log parse failed: No connection');
  const opening = { text: 'two eggs', meal: null, matches: [] };
  expect(show).toHaveBeenCalledWith('review', expect.objectContaining({ opening }));
});

test('somebody who refuses the microphone is told what it is for', async () => {
  const { speech, voice, told } = await open();
  speech.permission = 'denied';
  voice.start();
  await told('Microphone permission denied — Smart Log voice needs mic access');
  // The refusal itself ends the recording, without `end()` being called.
  expect(voice.isRecording).toBe(false);
});
