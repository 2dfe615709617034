import { registerPlugin, type PluginListenerHandle } from '@capacitor/core';
import { writable } from 'svelte/store';
import {
  foldFromNativeState,
  foldFromSegments,
  type FoldFeature,
  type FoldPosture,
  type Segment,
} from '@/domain/fold';
import { isNative } from './native';

interface State {
  features?: FoldFeature[];
}
interface FoldService {
  getState(): Promise<State>;
  addListener(event: 'change', run: (state: State) => void): Promise<PluginListenerHandle>;
}

declare global {
  interface Window {
    /** Exists in browsers that support foldable devices. */
    viewport?: { segments?: readonly Segment[] | null };
  }
}

/** How the device is held, or null if it can't be folded. */
export const fold = writable<FoldPosture | null>(null);

/** Tells the stylesheet and the screens about a change. */
export function applyFold(next: FoldPosture | null): void {
  const root = document.documentElement;
  for (const posture of ['book', 'tabletop', 'flat'])
    root.classList.toggle(`fold-${posture}`, next?.posture === posture);
  root.style.setProperty('--fold-start', `${next?.start ?? 0}px`);
  root.style.setProperty('--fold-end', `${next?.end ?? 0}px`);
  fold.set(next);
}

/** Follows changes for as long as the page is open. */
export async function initFoldPosture(): Promise<void> {
  if (isNative) {
    const service = registerPlugin<FoldService>('Fold');
    try {
      await service.addListener('change', (state) => applyFold(foldFromNativeState(state)));
      applyFold(foldFromNativeState(await service.getState()));
    } catch {
      // Most phones can't be folded, and lack this plugin.
    }
    return;
  }
  const follow = () => applyFold(foldFromSegments(window.viewport?.segments ?? []));
  if (!window.viewport?.segments) return;
  follow();
  addEventListener('resize', follow);
  for (const axis of ['horizontal', 'vertical'])
    matchMedia(`(${axis}-viewport-segments: 2)`).addEventListener('change', follow);
}
