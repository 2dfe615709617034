import { request, type ServerError } from '@/app/server/request';
import { getServerUrl, isNative } from '@/app/runtime';
import { settings } from '@/app/settings';
import { translate } from '@/i18n';

export type RecipeServer = 'mealie' | 'panvelo';
export interface RecipeServerConnection {
  baseUrl: string;
  token: string;
}

/** Returns the address and the token of a recipe server, from the settings. */
export const connectionOf = (server: RecipeServer): RecipeServerConnection => ({
  baseUrl: settings[`${server}BaseUrl`].get().replace(/\/$/, ''),
  token: settings[`${server}ApiToken`].get(),
});
const isWhole = ({ baseUrl, token }: RecipeServerConnection) => !!baseUrl && !!token;
export const isConfigured = (server: RecipeServer) => isWhole(connectionOf(server));

/**
 * Sends a request to a recipe server. Rejects with the status if anything goes wrong. A browser may
 * not call such servers, so its own server does.
 */
export async function requestFromRecipeServer<Answer>(
  server: RecipeServer,
  path: string,
  connection = connectionOf(server),
): Promise<Answer> {
  if (isNative && !getServerUrl()) throw new Error(translate('food_sources.needs_server'));
  if (!isWhole(connection)) throw new Error(translate('food_sources.needs_token'));
  const body = { ...connection, path, method: 'GET' };
  return request<Answer>('POST', `/api/${server}/proxy`, { body, timeout: 20_000 });
}

/** Returns null if the recipe doesn't exist, and rejects without an answer. */
export async function askRecipeServer<Answer>(
  ...asked: Parameters<typeof requestFromRecipeServer>
): Promise<Answer | null> {
  try {
    return await requestFromRecipeServer<Answer>(...asked);
  } catch (error) {
    if ((error as ServerError).status === 404) return null;
    throw error;
  }
}
