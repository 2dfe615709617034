import type { ReadingSource } from '@/domain/readings';
import type { TextKey } from '@/i18n';

interface Link {
  text: string;
  href: string;
}
/** What is said of one provider and no other. */
interface Words {
  /** What it measures. */
  detail: TextKey | Capitalize<string>;
  site?: Link;
  setUp: TextKey | Capitalize<string>;
  help: Link;
  id: TextKey;
  idExample: TextKey | 'e.g. abc123def456';
  secret: TextKey | 'Consumer Secret';
  redirect: TextKey | Capitalize<string>;
}

const GARMIN = 'https://developer.garmin.com/gc-developer-program/';
const WITHINGS = 'https://developer.withings.com/dashboard/';

export const WORDS: Readonly<Record<ReadingSource, Words>> = {
  fitbit: {
    detail: 'settings_wellness.fitbit_deep.legacy_desc',
    setUp: 'settings_wellness.fitbit_deep.setup_desc',
    help: {
      text: 'settings_wellness.fitbit_deep.setup_link',
      href: 'https://console.cloud.google.com/apis/credentials',
    },
    id: 'settings_wellness.common.client_id',
    idExample: 'settings_wellness.fitbit_deep.client_id_ph',
    secret: 'settings_wellness.common.client_secret',
    redirect: 'settings_wellness.fitbit_deep.redirect_note',
  },
  garmin: {
    detail: 'settings_wellness.garmin_deep.metrics_desc',
    site: { text: 'Apply for access →', href: GARMIN },
    setUp:
      'OAuth 1.0a credentials from your approved Garmin Health API app. Redirect URI must match exactly.',
    help: { text: 'Get API credentials →', href: GARMIN },
    id: 'settings_wellness.common.consumer_key',
    idExample: 'settings_wellness.common.consumer_key_ph',
    secret: 'settings_wellness.common.consumer_secret',
    redirect: 'settings_wellness.common.register_uri_note',
  },
  withings: {
    detail: 'Body composition from scales (weight, fat %, muscle, bone mass, and more).',
    site: { text: 'Developer dashboard →', href: WITHINGS },
    setUp:
      'Create a Withings developer account and a new application of type "Personal use" or "Public Cloud Partner". Paste its Client ID and Secret here, and add the redirect URI below to the app\'s authorized list.',
    help: { text: 'Withings developer dashboard →', href: WITHINGS },
    id: 'settings_wellness.common.client_id',
    idExample: 'e.g. abc123def456',
    secret: 'settings_wellness.common.client_secret',
    redirect: "Add this exact URI to your Withings app's redirect URL list",
  },
};
