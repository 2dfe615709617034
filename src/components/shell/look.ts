/*
 * Links the settings for the look to classes and styles of the page. A Svelte store calls a new
 * subscriber at once, so a single call applies the present values and later changes follow by
 * themselves.
 */
import { derived } from 'svelte/store';
import { applyAccentColor, applyAppearance, settings } from '@/app/settings';

const MOTIONS = ['shimmer', 'drift', 'pulse', 'aurora'] as const;

/** Puts the chosen look on the page's root element and follows its settings. */
export function showLook(): void {
  const { classList } = document.documentElement;
  const { accentColor, appearance, bannerAnimation, bannerStyle } = settings;
  settings.disableAnimations.subscribe((on) => classList.toggle('no-animations', on));
  settings.forceMobileLayout.subscribe((on) => classList.toggle('force-mobile-layout', on));
  // Both settings are followed together, because the motion counts only while the style is
  // "animated".
  derived([bannerStyle, bannerAnimation], (chosen) => chosen).subscribe(([style, motion]) => {
    classList.toggle('banner-gradient-mode', style === 'gradient');
    classList.toggle('banner-animated-mode', style === 'animated');
    // At most one motion class stays on: "animated" without a motion gives
    // `banner-animation-shimmer`, and "gradient" switches all of them off.
    for (const one of MOTIONS)
      classList.toggle(
        `banner-animation-${one}`,
        style === 'animated' && one === (motion || 'shimmer'),
      );
  });
  accentColor.subscribe(applyAccentColor);
  appearance.subscribe(applyAppearance);
}
