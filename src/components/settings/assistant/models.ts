import { isRunAtHome, menuOf } from '@/assistant/model-providers';

const usualModel = (provider: string): string => menuOf(provider)?.usual ?? '';

/** Returns the chosen model, or else the provider's default. */
export const modelInUse = (provider: string, model: string) => model || usualModel(provider);

/**
 * Returns the model to use after another provider was chosen. It stays the same if that provider
 * has it.
 */
export const modelAfter = (provider: string, model: string) =>
  isRunAtHome(provider) || (model && menuOf(provider)?.models[model])
    ? model
    : usualModel(provider);

/** The key that has worked with each provider. */
type KnownKeys = Readonly<Record<string, string>>;

/**
 * Returns the key to show after another provider was chosen. A key that has worked with the
 * previous provider must not be sent to another company. One that has never worked may be meant for
 * the new provider.
 */
export const keyAfter = (known: KnownKeys, from: string, to: string, key: string): string =>
  key && known[from] !== key ? key : (known[to] ?? '');
