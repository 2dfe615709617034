import { request } from '@/app/server/request';

/** A token with which another program can access a person's data. */
export interface ApiToken {
  id: number;
  name: string;
  scopes?: string[];
  expires_at: string | null;
  last_used_at: string | null;
}
export interface ApiTokens {
  tokens?: ApiToken[];
  known_scopes?: string[];
  scope_descriptions?: Record<string, string>;
  /** What language models may do through this server on their own. */
  mcp_state?: { enabled: boolean; write: boolean; destroy: boolean };
}
interface NewToken {
  name: string;
  scopes: string[];
  /** In UTC. Null if the token never expires. */
  expires_at: string | null;
}

const PATH = '/api/admin/api-tokens';

export const readTokens = () => request<ApiTokens>('GET', PATH);
/** Only this answer contains the token itself. */
export const makeToken = (token: NewToken) =>
  request<{ raw: string; token: ApiToken }>('POST', PATH, { body: token, once: true });
export const dropToken = (id: number) => request('DELETE', `${PATH}/${id}`, { once: true });
