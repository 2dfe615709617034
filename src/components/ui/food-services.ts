import { testUsda } from '@/data/sources/food-data-central';
import { testMealie } from '@/data/sources/mealie';
import { testPanvelo } from '@/data/sources/panvelo';
import type { TextKey } from '@/i18n';

export type ServiceSetting =
  'usdaApiKey' | 'mealieBaseUrl' | 'mealieApiToken' | 'panveloBaseUrl' | 'panveloApiToken';

interface ServiceField {
  key: ServiceSetting;
  label: TextKey;
  /** The key of a text, or an example that is the same in every language. */
  placeholder: TextKey | `https://${string}` | 'pv_pat_…';
  isSecret?: boolean;
}
/** A source of foods that needs a key, or an address and a token. */
export interface FoodService {
  name: string;
  fields: readonly ServiceField[];
  /** Says what to check if the service can't be reached. */
  advice: TextKey;
  /**
   * Tests the service with the texts of the fields. Returns a message for the person, or throws the
   * reason why the service can't be used.
   */
  test: (...typed: string[]) => Promise<string>;
}

export const FOOD_SERVICES = {
  usda: {
    name: 'USDA',
    fields: [
      {
        key: 'usdaApiKey',
        label: 'wizard_deep.api_key_ph',
        placeholder: 'wizard_deep.usda_key_ph',
        isSecret: true,
      },
    ],
    advice: 'connection_test.check_key',
    test: (key = '') => testUsda(key),
  },
  mealie: {
    name: 'Mealie',
    fields: [
      {
        key: 'mealieBaseUrl',
        label: 'settings_integrations.base_url',
        placeholder: 'https://mealie.example.com',
      },
      {
        key: 'mealieApiToken',
        label: 'wizard_deep.mealie_token_ph',
        placeholder: 'settings_main_deep.bearer_ph',
        isSecret: true,
      },
    ],
    advice: 'connection_test.check_token',
    test: (baseUrl = '', token = '') => testMealie({ baseUrl, token }),
  },
  panvelo: {
    name: 'Panvelo',
    fields: [
      {
        key: 'panveloBaseUrl',
        label: 'settings_integrations.base_url',
        placeholder: 'https://panvelo.example.com',
      },
      {
        key: 'panveloApiToken',
        label: 'wizard_deep.mealie_token_ph',
        placeholder: 'pv_pat_…',
        isSecret: true,
      },
    ],
    advice: 'connection_test.check_scope',
    test: (baseUrl = '', token = '') => testPanvelo({ baseUrl, token }),
  },
} satisfies Record<string, FoodService>;
