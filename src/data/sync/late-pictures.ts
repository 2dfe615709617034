import { showError } from '@/app/notices';
import { keepImageCopy } from '@/app/runtime';
import { explain } from '@/app/server/explain';
import type { ServerError } from '@/app/server/request';
import { dbLatePictures, dbMovePicture, dbPictureCame, dbPostponePicture } from '@/db';
import { HOUR, MINUTE } from '@/domain/lengths-of-time';
import { HEAD_LENGTH, pictureKind } from '@/domain/picture-kind';
import { isUpload, uploadName } from '@/domain/upload-name';
import { translate } from '@/i18n';
import { now } from '@/platform/clock';
import { fileExists, pageUrl, readPart } from '@/platform/files';
import { newUuid } from '@/platform/random';
import { checkOnline } from './reachable';
import { refused, tellRefusals, untold, unwanted } from './refused-pictures';
import { inTask, type Task } from './task';
import { addressThere, copyOf, nameOf, refusalIn, upload } from './upload-picture';

/*
 * Pictures that can't be uploaded for now. The records that show them are sent without them, with
 * the address that each picture will have.
 */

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
export const isResting = () => performance.now() < restsUntil;
export function rest(error: unknown): void {
  restsUntil = performance.now() + pause;
  pause = Math.min(pause * 2, PAUSE.longest);
  whyLate = (error as ServerError).status ? explain(error) : (error as Error).message;
}

/**
 * Gives a picture the address that it will have on the server, so that records which show it can be
 * sent before it.
 */
export async function postpone({ current }: Task, picture: string): Promise<void> {
  const path = await copyOf(picture);
  if (!path) return void unwanted.set(picture, '');
  if (isUpload(nameOf(picture))) return dbPostponePicture(picture, path, current);
  const known = addressThere(picture);
  if (known) return dbMovePicture(picture, known, current);
  const kind = pictureKind(atob(await readPart(path, 0, HEAD_LENGTH)));
  if (!kind) return void unwanted.set(picture, translate('server.no_picture'));
  const random = newUuid().replaceAll('-', '').slice(-16);
  const address = `/uploads/${uploadName(kind, now().getTime(), random)}`;
  // This comes first, because with such an address a picture looks as if the server had it.
  await dbPostponePicture(address, path, current);
  await keepImageCopy(address, await pageUrl(path));
  await dbMovePicture(picture, address, current);
}

let sendingLate: Promise<void> | undefined;

/** Tries pictures again whose records were sent without them. Nobody waits for this. */
export function sendLatePictures(isAsked: boolean): void {
  if (!isAsked && isResting()) return;
  sendingLate ??= inTask(sendLate)
    .catch((error: Error) => console.warn('[sync] pictures come later:', error.message))
    .finally(() => (sendingLate = undefined));
}

async function sendLate(task: Task): Promise<void> {
  const late = await dbLatePictures();
  for (const [picture, path] of Object.entries(late)) {
    if (!task.current()) return;
    if (unwanted.has(picture)) continue;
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
        rest(error);
        await dbPostponePicture(picture, path, task.current);
        const { length: count } = await untold(Object.keys(late));
        if (count) showError(translate('sync.photos_late', { count, reason: whyLate }));
        return;
      }
    }
  }
  await tellRefusals();
}

/** Used to tell people what is missing after all their data was to be sent. */
export async function picturesLeftOut(): Promise<ReadonlyMap<string, string>> {
  const late = Object.keys(await dbLatePictures());
  await untold([...refused(), ...late]);
  const reason = whyLate || translate('device_backup.goes_up_later');
  return new Map([...late.map((picture) => [picture, reason] as const), ...unwanted]);
}
