import { once } from 'node:events';
import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import { text } from 'node:stream/consumers';
import { MINUTE } from '@/domain/lengths-of-time';
import { refuse } from './input';

/** In bytes, after unpacking. No recipe, product or list of releases is larger. */
const LARGEST = 20 * 1024 * 1024;

/** Like `fetch`, but reading a larger answer fails: it could fill this server's memory. */
export async function fetchOutside(url: string, options?: RequestInit): Promise<Response> {
  const response = await fetch(url, options);
  let size = 0;
  const limit = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, rest) {
      size += piece.length;
      if (size > LARGEST) refuse('server.answered_too_much', 502, { host: new URL(url).host });
      rest.enqueue(piece);
    },
  });
  return new Response(response.body?.pipeThrough(limit), response);
}

/**
 * Like `fetch`, which gives up if an answer doesn't begin within five minutes. A model at home may
 * think for longer.
 */
export async function fetchPatiently(
  url: string,
  { method, headers, body, signal }: RequestInit,
): Promise<Response> {
  const { request } = url.startsWith('https:') ? https : http;
  const sent = request(url, {
    method,
    headers: headers as Record<string, string>,
    signal: signal ?? undefined,
    // A connection that was used minutes ago may be closed.
    agent: false,
    timeout: 10 * MINUTE,
  });
  // Without a listener, an error after the answer's beginning would end this server.
  sent.on('error', () => {});
  sent.on('timeout', () => sent.destroy(new Error('No answer for ten minutes')));
  sent.end(body);
  const [answer] = (await once(sent, 'response')) as [IncomingMessage];
  return new Response(await text(answer), { status: answer.statusCode });
}
