/*
 * Calls answerSlowly through two routes whose work outlasts the allowed silence, and checks that
 * spaces come first and that the result or the refusal follows as JSON.
 */
import { Hono } from 'hono';
import { expect, test } from 'vitest';
import { pause } from '@/platform/pause';
import { refuse } from './input';
import { answerSlowly } from './slow-answer';

const app = new Hono()
  .get('/reply', (c) =>
    answerSlowly(
      c,
      pause(120).then(() => ({ text: 'Hello' })),
      30,
    ),
  )
  .get('/refusal', (c) =>
    answerSlowly(
      c,
      pause(120).then(() => refuse('server.failed')),
      30,
    ),
  );

test('an answer that takes long shows signs of life, whether it succeeds or not', async () => {
  const pieces: string[] = [];
  const { body } = await app.request('/reply');
  for await (const piece of body!) pieces.push(new TextDecoder().decode(piece));
  // With a silence of 30 ms and work of 120 ms, about three or four spaces come before the JSON.
  expect(pieces.filter((piece) => piece === ' ').length).toBeGreaterThan(1);
  expect(JSON.parse(pieces.join(''))).toEqual({ text: 'Hello' });
  expect(await (await app.request('/refusal')).json()).toMatchObject({ code: 'server.failed' });
});
