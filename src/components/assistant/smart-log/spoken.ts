import { settings } from '@/app/settings';
import { translate } from '@/i18n';
import { isNative } from '@/platform/native';
import { SpeechError } from '@/platform/speech';

export const voiceLanguage = (): string => {
  const chosen = settings.smartLogVoiceLang.get();
  return chosen && chosen !== 'auto' ? chosen : navigator.language || 'en-US';
};

type Texts = Record<SpeechError['reason'], (message: string) => string>;

const say =
  (texts: Texts) =>
  (error: unknown): string =>
    error instanceof SpeechError ? texts[error.reason](error.message) : (error as Error).message;

/** Why a long press on the face heard nothing. */
export const holdTrouble = say({
  missing: () =>
    isNative ? 'Voice plugin unavailable' : translate('common.errors.voice_unsupported'),
  refused: () => 'Microphone permission denied — Smart Log voice needs mic access',
  start: (message) => `${translate('common.errors.cant_start_mic')}: ${message}`,
  failed: (message) => `${isNative ? 'Voice recognition failed' : 'Voice error'}: ${message}`,
});

/** Why the microphone beside the text field heard nothing. */
export const dictationTrouble = say({
  missing: () => 'Voice input not available on this device.',
  refused: () => 'Microphone permission denied.',
  start: (message) => `Could not start mic: ${message}`,
  failed: (message) => `Voice input failed: ${message}`,
});
