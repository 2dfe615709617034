/*
 * Picks the language for speech recognition and words the reasons why nothing was heard. Both
 * trouble functions are built by `say`, whose `Texts` type demands a text for each reason, so a
 * new reason doesn't compile until both have one.
 */
import { settings } from '@/app/settings';
import { translate } from '@/i18n';
import { isNative } from '@/platform/native';
import { SpeechError } from '@/platform/speech';

export const voiceLanguage = (): string => {
  const chosen = settings.smartLogVoiceLang.get();
  // An empty setting counts as 'auto' and leads to the browser's language, or to 'en-US' if that
  // is empty too.
  return chosen && chosen !== 'auto' ? chosen : navigator.language || 'en-US';
};

type Texts = Record<SpeechError['reason'], (message: string) => string>;

/**
 * Errors other than a `SpeechError` have no reason to look up, so their own message is shown
 * untranslated.
 */
const say =
  (texts: Texts) =>
  (error: unknown): string =>
    error instanceof SpeechError ? texts[error.reason](error.message) : (error as Error).message;

/** Returns why a long press on the face heard nothing. */
export const holdTrouble = say({
  missing: () =>
    translate(isNative ? 'smart_log.voice.no_plugin' : 'common.errors.voice_unsupported'),
  refused: () => translate('smart_log.voice.needs_microphone'),
  start: (message) => `${translate('common.errors.cant_start_mic')}: ${message}`,
  failed: (message) =>
    translate(isNative ? 'smart_log.voice.not_recognized' : 'smart_log.voice.error', { message }),
});

/** Returns why the microphone beside the text field heard nothing. */
export const dictationTrouble = say({
  missing: () => translate('smart_log.voice.unavailable'),
  refused: () => translate('smart_log.voice.denied'),
  start: (message) => translate('smart_log.voice.not_started', { message }),
  failed: (message) => translate('smart_log.voice.failed', { message }),
});
