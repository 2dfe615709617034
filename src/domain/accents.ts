/** A colour for all that can be tapped or has been reached, as it is drawn in either theme. */
export interface Accent {
  value: string;
  label: string;
  dark: string;
  light: string;
}
const accent = (label: string, dark: string, light: string): Accent => ({
  value: label.toLowerCase(),
  label,
  dark,
  light,
});

/** The accents that have a name, in the order in which they are offered. Their further colours stand in `styles/accents.css`. */
export const ACCENTS: readonly Accent[] = [
  accent('Mint', '#4FFFB0', '#00C47A'),
  accent('Blue', '#4FC3F7', '#0277BD'),
  accent('Red', '#FF7070', '#D93025'),
  accent('Purple', '#CE93D8', '#8E24AA'),
  accent('Orange', '#FFB547', '#E65100'),
  accent('Teal', '#4DD0E1', '#00838F'),
  accent('Pink', '#F48FB1', '#C2185B'),
  accent('Yellow', '#FFF176', '#F9A825'),
  accent('Indigo', '#9FA8DA', '#3949AB'),
  accent('Lime', '#C5E1A5', '#558B2F'),
  accent('Rose', '#FF80AB', '#E91E63'),
  accent('Cyan', '#80DEEA', '#0097A7'),
];
