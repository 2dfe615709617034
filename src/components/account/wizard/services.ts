import { MODEL_PROVIDERS } from '@/assistant/model-providers';
import type { TextKey } from '@/i18n';

/** The cards of the services step. Each asks for what a service needs, and becomes settings. */
export type CardId = 'off' | 'usda' | 'mealie' | 'ai';
type Key =
  | 'offUsername'
  | 'offPassword'
  | 'usdaApiKey'
  | 'mealieBaseUrl'
  | 'mealieApiToken'
  | 'aiProvider'
  | 'aiApiKey';
export type Typed = Record<Key, string>;

interface Field {
  key: Key;
  label: TextKey;
  placeholder: TextKey;
  isSecret?: true;
}
export interface OfferedService {
  id: CardId;
  icon: string;
  title: TextKey;
  /** The short name for the summary below the cards. */
  short: TextKey | 'USDA';
  text: TextKey;
  /** Where to get what the fields ask for. */
  link?: { text: TextKey; href: string };
  /** The choice of providers to which the key may belong. */
  providers?: Record<string, string>;
  fields: readonly Field[];
  /** The setting that switches the service on. */
  setting: 'offEnabled' | 'usdaEnabled' | 'mealieEnabled' | 'aiEnabled';
  /** Whether the service also works if nothing is typed. */
  isFree?: true;
}

export const OFFERED_SERVICES: readonly OfferedService[] = [
  {
    id: 'off',
    icon: 'public',
    title: 'wizard.integrations_cards.off',
    short: 'wizard.integrations_cards.off',
    text: 'wizard_deep.off_search',
    link: {
      text: 'settings.connected_services.off.account_create_link',
      href: 'https://world.openfoodfacts.org/cgi/user.pl',
    },
    fields: [
      { key: 'offUsername', label: 'login.username', placeholder: 'wizard_deep.off_user_ph' },
      {
        key: 'offPassword',
        label: 'login.password',
        placeholder: 'wizard_deep.off_pass_ph',
        isSecret: true,
      },
    ],
    setting: 'offEnabled',
    isFree: true,
  },
  {
    id: 'usda',
    icon: 'science',
    title: 'wizard.integrations_cards.usda',
    short: 'USDA',
    text: 'wizard_deep.usda_search',
    link: {
      text: 'settings_integrations.usda_key',
      href: 'https://fdc.nal.usda.gov/api-key-signup',
    },
    fields: [
      {
        key: 'usdaApiKey',
        label: 'settings_kivo.labels.api_key',
        placeholder: 'wizard_deep.usda_key_ph',
        isSecret: true,
      },
    ],
    setting: 'usdaEnabled',
  },
  {
    id: 'mealie',
    icon: 'menu_book',
    title: 'wizard.integrations_cards.mealie',
    short: 'wizard.integrations_cards.mealie',
    text: 'settings_integrations.enable_mealie_desc',
    fields: [
      {
        key: 'mealieBaseUrl',
        label: 'settings_integrations.base_url',
        placeholder: 'wizard_deep.mealie_url_ph',
      },
      {
        key: 'mealieApiToken',
        label: 'wizard_deep.mealie_token_ph',
        placeholder: 'wizard_deep.mealie_token_ph',
        isSecret: true,
      },
    ],
    setting: 'mealieEnabled',
  },
  {
    id: 'ai',
    icon: 'smart_toy',
    title: 'wizard.integrations_cards.ai',
    short: 'wizard.integrations_cards.ai',
    text: 'wizard_deep.kivo_desc',
    providers: Object.fromEntries(
      Object.entries(MODEL_PROVIDERS).flatMap(([id, { labelForNewUsers }]) =>
        labelForNewUsers ? [[id, labelForNewUsers]] : [],
      ),
    ),
    fields: [
      {
        key: 'aiApiKey',
        label: 'settings_kivo.labels.api_key',
        placeholder: 'wizard_deep.api_key_ph',
        isSecret: true,
      },
    ],
    setting: 'aiEnabled',
  },
];

interface Choice {
  typed: Typed;
  skipped: readonly CardId[];
  /** Whether the server provides a model for everybody. */
  isLocked: boolean;
}

const textsOf = ({ fields }: OfferedService, typed: Typed) =>
  fields.map(({ key }) => [key, typed[key].trim()] as const);

/** Whether everything was typed that the service needs. */
const isComplete = (card: OfferedService, typed: Typed) =>
  !!card.isFree || textsOf(card, typed).every(([, text]) => text);

/**
 * Returns the settings that follow from the cards. A skipped service keeps its settings, but one
 * that is on by default is switched off.
 */
export function settingsOfServices({ typed, skipped, isLocked }: Choice): Record<string, unknown> {
  return Object.fromEntries(
    OFFERED_SERVICES.flatMap((card) => {
      const { id, setting, isFree, providers } = card;
      if (skipped.includes(id)) return isFree ? [[setting, false]] : [];
      if (id === 'ai' && isLocked) return [];
      const texts = textsOf(card, typed);
      const isTyped = texts.some(([, text]) => text);
      return [
        ...(isTyped ? texts : []),
        ...(isTyped && providers ? [['aiProvider', typed.aiProvider]] : []),
        ...(isComplete(card, typed) ? [[setting, true]] : []),
      ];
    }),
  );
}

/** Returns which services will work and which were skipped, by the keys of their short names. */
export function reportOfServices({ typed, skipped, isLocked }: Choice) {
  const isFixed = ({ id }: OfferedService) => id === 'ai' && isLocked;
  const isSkipped = (card: OfferedService) => !isFixed(card) && skipped.includes(card.id);
  const names = (cards: OfferedService[]) => cards.map(({ short }) => short);
  return {
    configured: names(
      OFFERED_SERVICES.filter(
        (card) => !isSkipped(card) && (isFixed(card) || isComplete(card, typed)),
      ),
    ),
    skipped: names(OFFERED_SERVICES.filter(isSkipped)),
  };
}
