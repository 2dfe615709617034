import { followLink, pressBack } from '@/app/navigation';
import { onBackButton, onLink } from '@/platform/lifecycle';

export const followBackButton = () => onBackButton(pressBack);

export const followLinks = () =>
  onLink((link) =>
    followLink(link, () => console.warn('[app] signing in through a provider is not there yet')),
  );
