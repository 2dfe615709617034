import { ACCENTS } from '@/domain/accents';
import { isHexColour, rgbOf } from '@/domain/colour';
import { isPrinted } from '@/platform/paper';
import { matchSystemBars } from '@/platform/system-bars';
import { settings } from './stores';

const PAGE = { dark: '#0A0B0F', light: '#F5F7FA' };
const VARIABLES = ['--own-accent', '--accent', '--accent-2', '--accent-text'];

/** The colour for the browser's own frame. The stylesheet has each accent's colours for both themes. */
const frameOf = (accent: string) =>
  isHexColour(accent) ? accent : ACCENTS.find(({ value }) => value === accent)?.dark;

let shownAccent: string | undefined;
let shownAppearance: string | undefined;

function paintFrame(colour: string): void {
  document.getElementById('theme-color-meta')?.setAttribute('content', colour);
}

function paintAccent(accent: string): void {
  const root = document.documentElement;
  for (const variable of VARIABLES) root.style.removeProperty(variable);
  root.removeAttribute('data-accent');
  if (isHexColour(accent)) {
    const [red, green, blue] = rgbOf(accent);
    const luminance = (0.299 * red + 0.587 * green + 0.114 * blue) / 255;
    root.style.setProperty('--own-accent', accent);
    // People may choose any colour. The stylesheet makes sure that it stands out from the background.
    root.style.setProperty('--accent', 'var(--own-accent-seen)');
    root.style.setProperty('--accent-2', 'var(--own-accent-seen)');
    root.style.setProperty('--accent-text', luminance > 0.55 ? '#0A0B0F' : '#FFFFFF');
  } else if (accent !== 'mint') root.setAttribute('data-accent', accent);
  const frame = frameOf(accent);
  if (frame) paintFrame(frame);
}

function paintAppearance(appearance: string): void {
  const dark =
    appearance === 'dark' ||
    (appearance === 'system' && matchMedia('(prefers-color-scheme: dark)').matches);
  const theme = dark ? 'dark' : 'light';
  document.documentElement.setAttribute('data-theme', theme);
  matchSystemBars(theme);
  paintFrame((shownAccent && frameOf(shownAccent)) || PAGE[theme]);
}

/** Shows an accent colour, one of the twelve names or "#rrggbb", and stores it as the setting. */
export function applyAccentColor(accent: string): void {
  if (accent !== shownAccent) {
    shownAccent = accent;
    paintAccent(accent);
  }
  settings.accentColor.set(accent);
}

export function applyAppearance(appearance: 'system' | 'dark' | 'light'): void {
  if (appearance !== shownAppearance) {
    shownAppearance = appearance;
    paintAppearance(appearance);
  }
  settings.appearance.set(appearance);
}

/** Switches between light and dark when the device does, for people who have left the choice to it. */
export function followColourScheme(): void {
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', () => {
    if (settings.appearance.get() === 'system') paintAppearance('system');
  });
  // Paper is white, and pale texts couldn't be read on it.
  isPrinted.subscribe((printed) => {
    if (printed) document.documentElement.setAttribute('data-theme', 'light');
    else if (shownAppearance) paintAppearance(shownAppearance);
  });
}
