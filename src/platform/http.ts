import { CapacitorHttp } from '@capacitor/core';

export interface PhoneAnswer {
  status: number;
  data: unknown;
}

/** A request that the phone sends natively, to servers that a page may not ask because of CORS. */
export async function phoneRequest(
  method: 'GET' | 'POST',
  url: string,
  body?: object | string,
  headers?: Record<string, string>,
): Promise<PhoneAnswer> {
  const { status, data } = await CapacitorHttp.request({
    method,
    url,
    data: body,
    headers: {
      ...(typeof body === 'object' && { 'Content-Type': 'application/json' }),
      ...headers,
    },
    connectTimeout: 8000,
    readTimeout: 8000,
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
