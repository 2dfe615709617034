import { addDays, localDateStr } from '@/domain/dates';
import type { Maker } from '../../dev/made-up/measured';
import type { Client } from './serve';

/** Gives a maker access as somebody does at its page; answers where they are sent then. */
export async function allow(person: Client, maker: Maker, query = ''): Promise<string> {
  const secret = { client_secret: 'secret', consumer_secret: 'secret' };
  await person.put(`/wellness/${maker}/config`, { client_id: 'id', ...secret });
  const { url } = await person.get(`/wellness/${maker}/authorize${query}`);
  const state = new URL(url).searchParams.get('state');
  const path = `/wellness/${maker}/callback?state=${state}&code=yes`;
  return (await person.send('GET', path)).headers.get('location')!;
}

/** Somebody who has worn a watch and stood on a scale for some days, today among them. */
export async function wear(
  person: Client,
  { makers = ['fitbit', 'garmin', 'withings'] as Maker[], days = 90 } = {},
): Promise<void> {
  const to = localDateStr(new Date());
  const span = { from: addDays(to, 1 - days), to };
  for (const maker of makers) {
    await allow(person, maker);
    await person.post(`/wellness/${maker}/sync`, span);
  }
  if (makers.includes('fitbit')) await person.post('/wellness/fitbit/workouts/sync', span);
}
