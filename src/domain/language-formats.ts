import { dateFormatOf } from './date-text';
import { timeFormatOf } from './time-text';

/**
 * How common languages write dates and times. The first question to the browser about it takes a slow
 * phone a tenth of its start.
 */
export const KNOWN_FORMATS: Record<string, string> = {
  'US 12h': 'en en-US',
  'EU 12h': 'en-AU en-IN en-NZ es-AR es-MX es-US',
  'EU 24h':
    'en-GB en-IE de de-AT de-CH de-DE es es-ES fr fr-BE fr-CH fr-FR it it-IT nl nl-BE nl-NL pl pl-PL pt pt-BR pt-PT ru ru-RU tr tr-TR uk uk-UA',
  'ISO 24h': 'ja ja-JP sv sv-SE zh zh-CN',
};

/** Returns the usual formats of a language, for people who haven't chosen any. */
export function formatsOf(language: string): { date: string; time: string } {
  const isKnown = ([, languages]: [string, string]) => languages.split(' ').includes(language);
  const [date, time] = Object.entries(KNOWN_FORMATS).find(isKnown)?.[0].split(' ') ?? [];
  return date && time
    ? { date, time }
    : { date: dateFormatOf(language), time: timeFormatOf(language) };
}
