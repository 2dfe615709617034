import { rememberLanguage, settings } from '@/app/settings';
import { locale, setLocale } from '@/i18n';

/** The texts follow the setting. The first screen waits for its language, so that none flashes. */
export async function followLanguage(): Promise<void> {
  const { language } = settings;
  locale.subscribe((code) => (document.documentElement.lang = code));
  await setLocale(language.get());
  language.subscribe((code) => {
    rememberLanguage(code);
    return setLocale(code);
  });
}
