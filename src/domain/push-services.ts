import { parseUrl } from './parse-url';
import { SaidError, type TextKey } from './text-key';

/** The settings of the push services. */
export interface PushServiceSettings {
  appriseUrl: string;
  appriseTag: string;
  gotifyUrl: string;
  gotifyToken: string;
  ntfyUrl: string;
  ntfyTopic: string;
  ntfyToken: string;
}
export type PushServiceField = keyof PushServiceSettings;
export type PushServiceId = 'apprise' | 'gotify' | 'ntfy';

export interface PushMessage {
  title: string;
  message: string;
  /** From 0 to 10. */
  priority: number;
}
export interface PushServiceRequest {
  url: string;
  headers: Record<string, string>;
  body: string;
}

interface PushService {
  name: string;
  fields: readonly PushServiceField[];
  /** The fields that are needed to send anything. */
  needs: readonly PushServiceField[];
  /** The message if one of them is missing. */
  missing: [english: string, key: TextKey];
  request(settings: PushServiceSettings, message: PushMessage): PushServiceRequest;
}

const PUBLIC_NTFY = 'https://ntfy.sh';

const json = (url: string, body: object): PushServiceRequest => ({
  url,
  headers: { 'Content-Type': 'application/json' },
  body: JSON.stringify(body),
});

/** Headers may hold only ASCII, so any other text is encoded as in mail headers. */
export function headerText(text: string): string {
  if (/^[\x20-\x7e]*$/.test(text)) return text;
  return `=?UTF-8?B?${btoa(String.fromCharCode(...new TextEncoder().encode(text)))}?=`;
}

/** The services that send messages to a person's devices, each with its documented interface. */
export const PUSH_SERVICES: Record<PushServiceId, PushService> = {
  apprise: {
    name: 'Apprise',
    fields: ['appriseUrl', 'appriseTag'],
    needs: ['appriseUrl'],
    missing: ['Apprise URL required', 'server.push_needs_apprise'],
    request: ({ appriseUrl, appriseTag }, { title, message, priority }) =>
      // Who has saved addresses on Apprise's own page copies the whole path from there.
      json(/\/notify(\/[^/]+)?$/.test(appriseUrl) ? appriseUrl : `${appriseUrl}/notify`, {
        title,
        body: message,
        type: priority >= 7 ? 'warning' : 'info',
        ...(appriseTag && { tag: appriseTag }),
      }),
  },
  gotify: {
    name: 'Gotify',
    fields: ['gotifyUrl', 'gotifyToken'],
    needs: ['gotifyUrl', 'gotifyToken'],
    missing: ['Gotify URL and token required', 'server.push_needs_gotify'],
    request: ({ gotifyUrl, gotifyToken }, message) =>
      json(`${gotifyUrl}/message?token=${encodeURIComponent(gotifyToken)}`, message),
  },
  ntfy: {
    name: 'ntfy',
    fields: ['ntfyUrl', 'ntfyTopic', 'ntfyToken'],
    needs: ['ntfyUrl', 'ntfyTopic'],
    missing: ['ntfy topic required', 'server.push_needs_ntfy'],
    request: ({ ntfyUrl, ntfyTopic, ntfyToken }, { title, message, priority }) => ({
      url: `${ntfyUrl}/${encodeURIComponent(ntfyTopic)}`,
      headers: {
        'Content-Type': 'text/plain; charset=utf-8',
        Title: headerText(title),
        Priority: String(Math.min(priority, 5)),
        ...(ntfyToken && { Authorization: `Bearer ${ntfyToken}` }),
      },
      body: message,
    }),
  },
};

export const PUSH_SERVICE_IDS = Object.keys(PUSH_SERVICES) as PushServiceId[];
export const PUSH_SERVICE_FIELDS = Object.values(PUSH_SERVICES).flatMap(({ fields }) => fields);

const isPushService = (id: unknown): id is PushServiceId =>
  typeof id === 'string' && Object.hasOwn(PUSH_SERVICES, id);

export const isConfigured = (id: PushServiceId, settings: PushServiceSettings): boolean =>
  PUSH_SERVICES[id].needs.every((field) => String(settings[field] ?? '').trim());

/**
 * Returns the service through which the person can be reached, or null if none is chosen and
 * complete.
 */
export const readyService = (
  settings: PushServiceSettings & { notifPushService: unknown },
): PushServiceId | null => {
  const { notifPushService: chosen } = settings;
  return isPushService(chosen) && isConfigured(chosen, settings) ? chosen : null;
};

/** Returns the request that sends a message. Throws if the settings are incomplete. */
export function pushServiceRequest(
  id: PushServiceId,
  stored: Partial<Record<PushServiceField, unknown>>,
  message: PushMessage,
): PushServiceRequest {
  const settings = Object.fromEntries(
    PUSH_SERVICE_FIELDS.map((field) => {
      const text = String(stored[field] ?? '').trim();
      return [field, field.endsWith('Url') ? text.replace(/\/+$/, '') : text];
    }),
  ) as unknown as PushServiceSettings;
  settings.ntfyUrl ||= PUBLIC_NTFY;
  const { name, missing } = PUSH_SERVICES[id];
  if (!isConfigured(id, settings)) throw new SaidError(missing[0], { key: missing[1] });
  const request = PUSH_SERVICES[id].request(settings, message);
  if (!/^https?:/i.test(request.url) || !parseUrl(request.url))
    throw new SaidError(`${name} needs an address that begins with https://`, {
      key: 'server.push_needs_https',
      values: { name },
    });
  return request;
}

/** Returns why a service that has answered with this status didn't send the message, if it didn't. */
export function pushRefusal(id: PushServiceId, status: number): SaidError | undefined {
  if (id === 'apprise' && status === 204)
    return new SaidError('Apprise has no address to send to.', { key: 'server.push_to_nobody' });
  if (status >= 200 && status < 300) return undefined;
  const { name } = PUSH_SERVICES[id];
  return new SaidError(`${name} ${status}`, { key: 'server.answered', values: { name, status } });
}
