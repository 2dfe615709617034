import { showError } from '@/app/notices';
import { explain } from '@/app/server/explain';
import type { ServerError } from '@/app/server/request';
import { dbLatePictures, dbPictureCame, dbPostponePictures } from '@/db';
import { HOUR, MINUTE, SECOND } from '@/domain/lengths-of-time';
import { oneByOne } from '@/domain/one-by-one';
import { translate } from '@/i18n';
import { fileExists } from '@/platform/files';
import { noLongerThan } from '@/platform/pause';
import type { OnPushProgress } from './push';
import { checkOnline } from './reachable';
import { refused, tellRefusals, untold, unwanted } from './refused-pictures';
import { inTask, type Task } from './task';
import { refusalIn, upload } from './upload-picture';

/* Sends pictures. Their records have been sent already, or are sent without waiting for them. */

/** Whether the server is there and only a picture has failed, such as at a proxy whose disk is full. */
export const failsAlone = async ({ current }: Task, error: unknown): Promise<boolean> =>
  current() && (error as ServerError).status !== 401 && (await checkOnline(true));

/**
 * After such a failure no picture is tried for a while, because each try costs the person time and
 * data.
 */
const PAUSE = { first: MINUTE, longest: HOUR };
let pause = PAUSE.first;
let restsUntil = -Infinity;
let whyLate = '';

const inTurn = oneByOne();

/** Sends all pictures that the server lacks, unless one has just failed and nobody asks for it. */
export const sendPictures = (isAsked: boolean, onProgress?: OnPushProgress): Promise<void> =>
  inTurn(async () => {
    if (isAsked || performance.now() >= restsUntil)
      await inTask((task) => sendAll(task, onProgress));
  }).catch((error: Error) => console.warn('[sync] pictures come later:', error.message));

/** Sends all pictures, but takes no longer than somebody would wait for them. */
export const picturesSent = () => noLongerThan(10 * SECOND, sendPictures(true));

async function sendAll(task: Task, onProgress?: OnPushProgress): Promise<void> {
  for (let done = 1; ; done++) {
    const late = await dbLatePictures();
    const waiting = Object.keys(late).filter((picture) => !unwanted.has(picture));
    const [picture] = waiting;
    if (!task.current()) return;
    if (!picture) return tellRefusals();
    onProgress?.('pictures', done, done - 1 + waiting.length);
    const path = late[picture]!;
    try {
      const isThere = await fileExists(path);
      const address = isThere ? await upload(task, path, picture) : picture;
      // Early versions of the server give it another name, under which nobody looks for it.
      if (address !== picture) unwanted.set(picture, translate('errors.incomplete_answer'));
      else await dbPictureCame(picture, task.current);
      restsUntil = -Infinity;
      pause = PAUSE.first;
    } catch (error) {
      const reason = refusalIn(error as ServerError);
      if (reason) unwanted.set(picture, reason);
      else if (!(await failsAlone(task, error))) return;
      else {
        await dbPostponePictures({ [picture]: path }, task.current);
        restsUntil = performance.now() + pause;
        pause = Math.min(pause * 2, PAUSE.longest);
        whyLate = (error as ServerError).status ? explain(error) : (error as Error).message;
        const { length: count } = await untold(waiting);
        if (count) showError(translate('sync.photos_late', { count, reason: whyLate }));
        return;
      }
    }
  }
}

/** Used to tell people what is missing after all their data was to be sent. */
export async function picturesLeftOut(): Promise<ReadonlyMap<string, string>> {
  const late = Object.keys(await dbLatePictures());
  await untold([...refused(), ...late]);
  const reason = whyLate || translate('device_backup.goes_up_later');
  return new Map([...late.map((picture) => [picture, reason] as const), ...unwanted]);
}
