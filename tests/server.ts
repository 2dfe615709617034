import type { DiaryDay, FoodDraft } from '@/domain/records';
import { builtPage } from '../server/page';
import { serve } from './support/serve';

/** The data of a server or a phone before the app opens. */
export interface Contents {
  foods?: FoodDraft[];
  days?: (Partial<DiaryDay> & Pick<DiaryDay, 'date'>)[];
}

async function start(options?: { isNew: boolean }) {
  const { stop, ...server } = await serve('', builtPage(), options);
  return {
    ...server,
    url: server.anybody.url,
    close: stop,
    async fill({ foods = [], days = [] }: Contents, person = server.anybody): Promise<void> {
      for (const food of foods) await person.post('/foods', food);
      for (const { date, ...day } of days) await person.put(`/diary/${date}`, day);
    },
  };
}

/** A server with the built page. Its data is deleted when it is closed. */
export const TestServer = { start };
export type TestServer = Awaited<ReturnType<typeof start>>;
