/*
 * Gives each source of readings the text keys and links that differ between providers. The values
 * are keys, so they still have to be translated before they are shown. Because the table is a
 * `Record` over `ReadingSource`, TypeScript reports an error if a source has no entry. Optional
 * parts are simply left out: Fitbit has no `site`, for example.
 */
import { services } from '@/app/runtime/services';
import type { ReadingSource } from '@/domain/readings';
import type { TextKey } from '@/i18n';

interface Link {
  text: TextKey;
  href: string;
}
/** The texts that differ between the providers. */
interface Words {
  /** Says what the provider measures. */
  detail: TextKey;
  site?: Link;
  /** Says how to get credentials, if there is no list of steps for it. */
  setUp?: TextKey;
  help?: Link;
  /**
   * The label for the first credential, which follows the provider's own term: a consumer key for
   * Garmin, a client ID for the others.
   */
  id: TextKey;
  idExample: TextKey;
  secret: TextKey;
  redirect?: TextKey;
}

/**
 * Shared by Garmin's `site` and `help`, which differ only in their link text.
 */
const GARMIN = 'https://developer.garmin.com/gc-developer-program/';

export const PROVIDER_WORDS: Readonly<Record<ReadingSource, Words>> = {
  fitbit: {
    detail: 'settings_wellness.fitbit_deep.metrics_desc',
    id: 'settings_wellness.common.client_id',
    idExample: 'settings_wellness.fitbit_deep.client_id_ph',
    secret: 'settings_wellness.common.client_secret',
  },
  garmin: {
    detail: 'settings_wellness.garmin_deep.metrics_desc',
    site: { text: 'settings_wellness.garmin.apply_link', href: GARMIN },
    setUp: 'settings_wellness.garmin.creds_desc',
    help: { text: 'settings_wellness.garmin.creds_link', href: GARMIN },
    id: 'settings_wellness.common.consumer_key',
    idExample: 'settings_wellness.common.consumer_key_ph',
    secret: 'settings_wellness.common.consumer_secret',
    redirect: 'settings_wellness.common.register_uri_note',
  },
  withings: {
    detail: 'settings_wellness.withings.enable_desc',
    site: {
      text: 'settings_wellness.withings.dashboard_link',
      href: services.withingsDashboard,
    },
    id: 'settings_wellness.common.client_id',
    idExample: 'settings_wellness.withings.client_id_placeholder',
    secret: 'settings_wellness.common.client_secret',
  },
};
