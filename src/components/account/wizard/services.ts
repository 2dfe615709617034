import type { TextKey } from '@/i18n';

/** A service that the diary may use: what it is asked for, and the settings that become of it. */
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
  label: string;
  placeholder: TextKey;
  isSecret?: true;
}
export interface Card {
  id: CardId;
  icon: string;
  title: TextKey;
  /** Where there is less room. */
  short: string;
  text: TextKey | Capitalize<string>;
  /** Where to get what the fields ask for. */
  link?: { text: string; href: string };
  /** A key goes to one of them. */
  providers?: Record<string, string>;
  fields: readonly Field[];
  /** Switches it on. */
  setting: 'offEnabled' | 'usdaEnabled' | 'mealieEnabled' | 'aiEnabled';
  /** Works also when nothing is typed. */
  isFree?: true;
}

export const CARDS: readonly Card[] = [
  {
    id: 'off',
    icon: 'public',
    title: 'wizard.integrations_cards.off',
    short: 'Open Food Facts',
    text: 'Search the global crowd-sourced food database. An account is only needed to upload edits.',
    link: {
      text: 'Create an OFF account →',
      href: 'https://world.openfoodfacts.org/cgi/user.pl',
    },
    fields: [
      { key: 'offUsername', label: 'Username', placeholder: 'wizard_deep.off_user_ph' },
      {
        key: 'offPassword',
        label: 'Password',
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
    link: { text: 'Get a free API key →', href: 'https://fdc.nal.usda.gov/api-key-signup' },
    fields: [
      {
        key: 'usdaApiKey',
        label: 'API Key',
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
    short: 'Mealie',
    text: 'Import recipes from your self-hosted Mealie instance',
    fields: [
      { key: 'mealieBaseUrl', label: 'Base URL', placeholder: 'wizard_deep.mealie_url_ph' },
      {
        key: 'mealieApiToken',
        label: 'API Token',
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
    short: 'AI Assistant',
    text: 'Kivo, your AI nutrition assistant — bring your own API key',
    providers: {
      claude: 'Anthropic (Claude)',
      openai: 'OpenAI (ChatGPT)',
      gemini: 'Google (Gemini)',
    },
    fields: [
      { key: 'aiApiKey', label: 'API Key', placeholder: 'wizard_deep.api_key_ph', isSecret: true },
    ],
    setting: 'aiEnabled',
  },
];

interface Choice {
  typed: Typed;
  skipped: readonly CardId[];
  /** The server has a model for everybody. */
  isLocked: boolean;
}

const textsOf = ({ fields }: Card, typed: Typed) =>
  fields.map(({ key }) => [key, typed[key].trim()] as const);

/** Everything that the service needs is there. */
const isComplete = (card: Card, typed: Typed) =>
  !!card.isFree || textsOf(card, typed).every(([, text]) => text);

/** The settings that the cards become. What is skipped stays as it was, but for what is on by itself. */
export function settingsOf({ typed, skipped, isLocked }: Choice): Record<string, unknown> {
  return Object.fromEntries(
    CARDS.flatMap((card) => {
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

/** What will work, and what was left out, by their short names. */
export function reportOf({ typed, skipped, isLocked }: Choice) {
  const isFixed = ({ id }: Card) => id === 'ai' && isLocked;
  const isSkipped = (card: Card) => !isFixed(card) && skipped.includes(card.id);
  const names = (cards: Card[]) => cards.map(({ short }) => short).join(', ');
  return {
    configured: names(
      CARDS.filter((card) => !isSkipped(card) && (isFixed(card) || isComplete(card, typed))),
    ),
    skipped: names(CARDS.filter(isSkipped)),
  };
}
