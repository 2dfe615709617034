import type { Surroundings } from './bridge';
import type { Phone } from './phone';

/**
 * A window without a browser, for modules that run in a process of their own. It has events, is
 * visible or not, and knows whether there is a network.
 */
export function openWindow(surroundings: Surroundings) {
  let now = surroundings;
  const events = new EventTarget();
  const document = Object.defineProperties(new EventTarget(), {
    hidden: { get: () => !now.visible },
    documentElement: { value: { dataset: {}, style: {} } },
  });
  const parts = {
    window: globalThis,
    document,
    navigator: Object.defineProperty({ language: 'en', languages: ['en'] }, 'onLine', {
      get: () => now.online,
    }),
    location: new URL('https://localhost/'),
    addEventListener: events.addEventListener.bind(events),
    removeEventListener: events.removeEventListener.bind(events),
    dispatchEvent: events.dispatchEvent.bind(events),
  };
  for (const [name, value] of Object.entries(parts))
    Object.defineProperty(globalThis, name, { value, configurable: true, writable: true });

  return (next: Surroundings) => {
    const before = now;
    now = next;
    if (next.online !== before.online)
      events.dispatchEvent(new Event(next.online ? 'online' : 'offline'));
    if (next.visible !== before.visible) document.dispatchEvent(new Event('visibilitychange'));
  };
}

/** Makes the window of the page on a phone. It changes with the phone. */
export function openWindowOn(phone: Phone): void {
  const change = openWindow(phone.surroundings);
  phone.tell = (news) => {
    if ('surroundings' in news) change(news.surroundings);
  };
}
