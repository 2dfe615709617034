import { SaidError, type TextKey } from './text-key';

/** What a person has to say of each push service. */
export interface PushSettings {
  appriseUrl: string;
  appriseTag: string;
  gotifyUrl: string;
  gotifyToken: string;
  ntfyUrl: string;
  ntfyTopic: string;
  ntfyToken: string;
}
export type PushField = keyof PushSettings;
export type PushServiceId = 'apprise' | 'gotify' | 'ntfy';

export interface PushMessage {
  title: string;
  message: string;
  /** 0 to 10. */
  priority: number;
}
export interface PushRequest {
  url: string;
  headers: Record<string, string>;
  body: string;
}

interface PushService {
  name: string;
  fields: readonly PushField[];
  /** The fields that must be filled in before anything can be sent. */
  needs: readonly PushField[];
  /** The message when one of them is missing. */
  missing: [english: string, key: TextKey];
  request(settings: PushSettings, message: PushMessage): PushRequest;
}

export const PUBLIC_NTFY = 'https://ntfy.sh';

const json = (url: string, body: object): PushRequest => ({
  url,
  headers: { 'Content-Type': 'application/json' },
  body: JSON.stringify(body),
});

/** Headers may hold only ASCII, so any other text is encoded as in mail headers. */
export function headerText(text: string): string {
  if (/^[\x20-\x7e]*$/.test(text)) return text;
  return `=?UTF-8?B?${btoa(String.fromCharCode(...new TextEncoder().encode(text)))}?=`;
}

/** The services that carry a message to a person's devices, each asked as it documents. */
export const PUSH_SERVICES: Record<PushServiceId, PushService> = {
  apprise: {
    name: 'Apprise',
    fields: ['appriseUrl', 'appriseTag'],
    needs: ['appriseUrl'],
    missing: ['Apprise URL required', 'server.push_needs_apprise'],
    request: ({ appriseUrl, appriseTag }, { title, message, priority }) =>
      json(`${appriseUrl}/notify`, {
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

export const PUSH_FIELDS = Object.values(PUSH_SERVICES).flatMap(({ fields }) => fields);
export const SECRET_FIELDS: readonly PushField[] = ['gotifyToken', 'ntfyToken'];

export const isPushService = (id: unknown): id is PushServiceId =>
  typeof id === 'string' && Object.hasOwn(PUSH_SERVICES, id);

export const isConfigured = (id: PushServiceId, settings: PushSettings): boolean =>
  PUSH_SERVICES[id].needs.every((field) => settings[field].trim());

/** Through which service somebody can be reached; null until one is chosen and filled in. */
export const readyService = (
  settings: PushSettings & { notifPushService: unknown },
): PushServiceId | null => {
  const { notifPushService: chosen } = settings;
  return isPushService(chosen) && isConfigured(chosen, settings) ? chosen : null;
};

/** The request that sends a message. Throws when the settings are incomplete. */
export function pushRequest(
  id: PushServiceId,
  kept: Partial<Record<PushField, unknown>>,
  message: PushMessage,
): PushRequest {
  const settings = Object.fromEntries(
    PUSH_FIELDS.map((field) => {
      const text = typeof kept[field] === 'string' ? (kept[field] as string).trim() : '';
      return [field, field.endsWith('Url') ? text.replace(/\/+$/, '') : text];
    }),
  ) as unknown as PushSettings;
  settings.ntfyUrl ||= PUBLIC_NTFY;
  const { name, missing } = PUSH_SERVICES[id];
  if (!isConfigured(id, settings)) throw new SaidError(missing[0], { key: missing[1] });
  const request = PUSH_SERVICES[id].request(settings, message);
  if (!/^https?:/i.test(request.url) || !URL.canParse(request.url))
    throw new SaidError(`${name} needs an address that begins with https://`, {
      key: 'server.push_needs_https',
      values: { name },
    });
  return request;
}
