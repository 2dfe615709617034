import { settings } from '@/app/settings';
import { chooseInitialLocale, locale, setLocale } from '@/i18n';

/** The texts follow the setting. The first screen waits for its language, so that none flashes. */
export async function followLanguage(): Promise<void> {
  const { language } = settings;
  const apply = (code: string) => setLocale(code || chooseInitialLocale(navigator.languages));
  locale.subscribe((code) => (document.documentElement.lang = code));
  await apply(language.get());
  language.subscribe(apply);
}
