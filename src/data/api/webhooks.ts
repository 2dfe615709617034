import { request } from '@/app/server/request';

/** Another program that the server informs of what a person logs. */
export interface Webhook {
  id: number;
  url: string;
  events?: string[];
  enabled: boolean;
  last_delivery_at: string | null;
  last_delivery_status: 'success' | 'failed' | null;
  last_delivery_error: string | null;
}
export interface Webhooks {
  webhooks?: Webhook[];
  known_events?: string[];
  event_descriptions?: Record<string, string>;
  /** Whether the server sends any messages to other programs. */
  webhooks_enabled?: boolean;
}
interface NewWebhook {
  url: string;
  events: string[];
  /** If it is missing, the server generates one. */
  secret?: string;
}

const PATH = '/api/admin/webhooks';

export const readWebhooks = () => request<Webhooks>('GET', PATH);
/** Only this answer contains the secret. */
export const makeWebhook = (webhook: NewWebhook) =>
  request<{ secret: string; webhook: Webhook }>('POST', PATH, { body: webhook, once: true });
export const switchWebhook = (id: number, enabled: boolean) =>
  request('PUT', `${PATH}/${id}`, { body: { enabled } });
export const sendWebhookTest = (id: number) =>
  request<{ ok: boolean; last_delivery_error?: string | null }>('POST', `${PATH}/${id}/test`, {
    // The server answers only after the other program has, so this takes longer.
    timeout: 15_000,
  });
export const dropWebhook = (id: number) => request('DELETE', `${PATH}/${id}`, { once: true });
