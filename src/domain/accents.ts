import type english from '@/i18n/en.json';
import type { TextKey } from './text-key';

/**
 * The accent colour, which marks everything that can be tapped or has been reached. It has one
 * value for each theme.
 */
export interface Accent {
  value: keyof typeof english.settings.accents;
  label: TextKey;
  dark: string;
  light: string;
}
const accent = (value: Accent['value'], dark: string, light: string): Accent => ({
  value,
  label: `settings.accents.${value}`,
  dark,
  light,
});

/**
 * The accent colours with a name, in the order in which they are offered. Their other shades are in
 * `styles/accents.css`.
 */
export const ACCENTS: readonly Accent[] = [
  accent('mint', '#4FFFB0', '#00C47A'),
  accent('blue', '#4FC3F7', '#0277BD'),
  accent('red', '#FF7070', '#D93025'),
  accent('purple', '#CE93D8', '#8E24AA'),
  accent('orange', '#FFB547', '#E65100'),
  accent('teal', '#4DD0E1', '#00838F'),
  accent('pink', '#F48FB1', '#C2185B'),
  accent('yellow', '#FFF176', '#F9A825'),
  accent('indigo', '#9FA8DA', '#3949AB'),
  accent('lime', '#C5E1A5', '#558B2F'),
  accent('rose', '#FF80AB', '#E91E63'),
  accent('cyan', '#80DEEA', '#0097A7'),
];
