import { settings } from './stores';

/** The browser's own frame takes these; the stylesheet has each accent's colours for both themes. */
const FRAME: Record<string, string> = {
  mint: '#4FFFB0',
  blue: '#4FC3F7',
  red: '#FF7070',
  purple: '#CE93D8',
  orange: '#FFB547',
  teal: '#4DD0E1',
  pink: '#F48FB1',
  yellow: '#FFF176',
  indigo: '#9FA8DA',
  lime: '#C5E1A5',
  rose: '#FF80AB',
  cyan: '#80DEEA',
};
const PAGE = { dark: '#0A0B0F', light: '#F5F7FA' };
const VARIABLES = ['--accent', '--accent-2', '--accent-dim', '--accent-text'];

const isCustom = (accent: string) => /^#[0-9a-f]{6}$/i.test(accent);
const frameOf = (accent: string) => (isCustom(accent) ? accent : FRAME[accent]);

let shownAccent: string | undefined;
let shownAppearance: string | undefined;

function paintFrame(colour: string): void {
  document.getElementById('theme-color-meta')?.setAttribute('content', colour);
}

function paintAccent(accent: string): void {
  const root = document.documentElement;
  for (const variable of VARIABLES) root.style.removeProperty(variable);
  root.removeAttribute('data-accent');
  if (isCustom(accent)) {
    const [red, green, blue] = [1, 3, 5].map((at) => parseInt(accent.slice(at, at + 2), 16)) as [
      number,
      number,
      number,
    ];
    const luminance = (0.299 * red + 0.587 * green + 0.114 * blue) / 255;
    root.style.setProperty('--accent', accent);
    root.style.setProperty('--accent-2', accent);
    root.style.setProperty('--accent-dim', `rgba(${red},${green},${blue},0.15)`);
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
  paintFrame((shownAccent && frameOf(shownAccent)) || PAGE[theme]);
}

/** One of the twelve names, or a colour as "#rrggbb". Keeps it as the setting, too. */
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

/** Day and night of the device, for who left the choice to it. */
export function followColourScheme(): void {
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', () => {
    if (settings.appearance.get() === 'system') paintAppearance('system');
  });
}
