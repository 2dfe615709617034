/*
 * Runs a whole server against made-up outside services and checks who hears of newer versions and
 * how push messages go out. Each test starts its own server and stops it at the end.
 * `server.faults` replaces the answers of the outside services and keeps a list of the requests
 * that reached them, so a test can tell an answer that needed a request from one that didn't.
 */
import { expect, onTestFinished, test } from 'vitest';
import { APPRISE_KEY } from '../dev/services/push-services';
import { TOO_MANY } from '../dev/services/too-many';
import { serve } from '../tests/support/serve';

test('administrators see newer versions, unless the search for them is off', async () => {
  const server = await serve();
  onTestFinished(server.stop);
  const ann = await server.signUp('ann');
  const bob = await server.signUp('bob');
  const status = '/updates/server-status?channel=';
  // Ann signed up first and gets answers below; Bob may neither read the status nor change the
  // configuration.
  expect((await bob.send('GET', `${status}stable`)).status).toBe(403);
  expect((await bob.send('PUT', '/updates/config', { enabled: false })).status).toBe(403);
  expect(await ann.get(`${status}stable`)).toMatchObject({ available: true, latest: 'v1.5.0' });
  expect(await ann.get(`${status}dev`)).toMatchObject({ latest: 'v1.4.1-dev.10' });
  server.faults.answer('GET /github/*', 404, { message: 'Not Found' });
  // A 404 counts as "no newer version" and not as an error.
  expect(await ann.get(`${status}stable&force=1`)).toMatchObject({ available: false, latest: '' });
  server.faults.clear();

  // GitHub says when it may be asked again, and until then nobody does.
  server.faults.answer('GET /github/*', ...TOO_MANY.github());
  const asked = () =>
    server.faults.requests.filter(({ path }) => path.startsWith('/github')).length;
  const before = asked();
  for (const _ of [1, 2])
    expect(await (await ann.send('GET', `${status}stable&force=1`)).json()).toMatchObject({
      code: 'errors.asked_too_often',
      values: { minutes: 60 },
    });
  // Two forced searches made one request: the second was refused without asking GitHub.
  expect(asked()).toBe(before + 1);
  await ann.put('/updates/config', { enabled: false });
  expect(await ann.get(`${status}stable`)).toMatchObject({ disabled: true, available: false });
});

test('a push message is sent with the settings of the person who asks', async () => {
  const server = await serve();
  onTestFinished(server.stop);
  const push = new URL('/push', server.services.releases).href;
  const send = (service: string) =>
    server.anybody.send('POST', '/settings/push-test', {
      service,
      title: '🎯 Goal Reached!',
      message: 'Protein',
      priority: 6,
    });
  // Nothing is set yet, so the message fails for want of a topic.
  expect(await (await send('ntfy')).json()).toMatchObject({ error: 'ntfy topic required' });
  const settings = { ntfyUrl: `${push}/ntfy`, ntfyTopic: 'food' };
  const gotify = { gotifyUrl: `${push}/gotify`, gotifyToken: 'wrong' };
  await server.anybody.put('/settings/bulk', { settings: { ...settings, ...gotify } });
  expect((await send('ntfy')).status).toBe(200);
  expect(await (await send('gotify')).json()).toMatchObject({
    error: 'Gotify returned an error (401).',
  });
  // The address has to be stored first, because a push test takes it from the settings and not
  // from the request.
  const through = async (appriseUrl: string) => {
    await server.anybody.put('/settings/bulk', { settings: { appriseUrl } });
    return send('apprise');
  };
  expect(await (await through(`${push}/apprise`)).json()).toMatchObject({
    error: 'Apprise has no address to send to.',
  });
  expect((await through(`${push}/apprise/notify/${APPRISE_KEY}/`)).status).toBe(200);
  const goal = { title: '🎯 Goal Reached!', message: 'Protein', priority: 5 };
  // Only the two accepted messages arrived. They were sent with priority 6 and arrive with 5.
  expect(await (await fetch(`${push}/messages`)).json()).toEqual([
    { service: 'ntfy', ...goal },
    { service: 'apprise', ...goal },
  ]);
});
