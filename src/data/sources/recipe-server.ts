import { request, type ServerError } from '@/app/server/request';
import { getSetting } from '@/app/settings';

export type RecipeServer = 'mealie' | 'panvelo';
export interface Connection {
  baseUrl: string;
  token: string;
}

/** Where somebody keeps recipes, from the settings. */
export const connectionOf = (server: RecipeServer): Connection => ({
  baseUrl: String(getSetting(`${server}BaseUrl`, '')).replace(/\/$/, ''),
  token: String(getSetting(`${server}ApiToken`, '')),
});
export const isConfigured = (server: RecipeServer) => {
  const { baseUrl, token } = connectionOf(server);
  return !!baseUrl && !!token;
};

/** Answers null for what isn't there; rejects without an answer. Our own server asks. */
export async function askRecipeServer<Answer>(
  server: RecipeServer,
  path: string,
  connection = connectionOf(server),
): Promise<Answer | null> {
  const body = { ...connection, path, method: 'GET' };
  try {
    return await request<Answer>('POST', `/api/${server}/proxy`, { body, timeout: 20_000 });
  } catch (error) {
    if ((error as ServerError).status === 404) return null;
    throw error;
  }
}
