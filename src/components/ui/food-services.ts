import { testUsda } from '@/data/sources/food-data-central';
import { testMealie } from '@/data/sources/mealie';
import { testPanvelo } from '@/data/sources/panvelo';

export type ServiceSetting =
  'usdaApiKey' | 'mealieBaseUrl' | 'mealieApiToken' | 'panveloBaseUrl' | 'panveloApiToken';

interface ServiceField {
  key: ServiceSetting;
  label: string;
  placeholder: string;
  isSecret?: boolean;
}
/** A source of foods that needs a key, or an address and a token. */
export interface FoodService {
  name: string;
  fields: readonly ServiceField[];
  /** What to look at when it can't be reached. */
  advice: string;
  /** Given what stands in the fields: answers what to tell the person, or throws why it doesn't work. */
  test: (...typed: string[]) => Promise<string>;
}

export const FOOD_SERVICES = {
  usda: {
    name: 'USDA',
    fields: [
      {
        key: 'usdaApiKey',
        label: 'API Key',
        placeholder: 'Paste your USDA API key here',
        isSecret: true,
      },
    ],
    advice: 'Check API key',
    test: (key = '') => testUsda(key),
  },
  mealie: {
    name: 'Mealie',
    fields: [
      { key: 'mealieBaseUrl', label: 'Base URL', placeholder: 'https://mealie.example.com' },
      { key: 'mealieApiToken', label: 'API Token', placeholder: 'Bearer token', isSecret: true },
    ],
    advice: 'Check URL and token',
    test: (baseUrl = '', token = '') => testMealie({ baseUrl, token }),
  },
  panvelo: {
    name: 'Panvelo',
    fields: [
      { key: 'panveloBaseUrl', label: 'Base URL', placeholder: 'https://panvelo.example.com' },
      { key: 'panveloApiToken', label: 'API Token', placeholder: 'pv_pat_…', isSecret: true },
    ],
    advice: 'Check URL, token, and read:recipes scope',
    test: (baseUrl = '', token = '') => testPanvelo({ baseUrl, token }),
  },
} satisfies Record<string, FoodService>;
