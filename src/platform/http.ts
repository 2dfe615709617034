import { CapacitorHttp } from '@capacitor/core';

export interface PhoneAnswer {
  status: number;
  data: unknown;
}

/** Sends a request through the phone's system, because CORS keeps the page from calling some servers. */
export async function phoneRequest(
  method: 'GET' | 'POST',
  url: string,
  body?: object | string,
  headers?: Record<string, string>,
  timeout = 8000,
): Promise<PhoneAnswer> {
  const { status, data } = await CapacitorHttp.request({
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
  return { status, data: typeof data === 'string' ? parsed(data) : data };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
