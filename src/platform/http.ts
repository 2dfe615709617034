import { CapacitorHttp } from '@capacitor/core';
import type { ServiceAnswer } from '@/domain/too-many-requests';

export type PhoneAnswer = ServiceAnswer;

/** Sends a request through the phone's system, because CORS keeps the page from calling some servers. */
export async function phoneRequest(
  method: 'GET' | 'POST',
  url: string,
  body?: object | string,
  headers?: Record<string, string>,
  timeout = 8000,
): Promise<PhoneAnswer> {
  const { data, ...answer } = await CapacitorHttp.request({
    method,
    url,
    data: body,
    headers: {
      ...(typeof body === 'object' && { 'Content-Type': 'application/json' }),
      ...headers,
    },
    connectTimeout: timeout,
    readTimeout: timeout,
  });
  return { ...answer, data: typeof data === 'string' ? parsed(data) : data };
}

/** Returns the value of a JSON text, or the text itself if it is something else. */
export function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
