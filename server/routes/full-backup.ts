/*
 * Lets administrators list, create, schedule, download, restore and delete backups; the guard is
 * added ahead of the routes, so it runs before each of them. The routes and the timer share one
 * Backups object. Stored and uploaded backups are restored through the same helper, so neither
 * path can miss the step that follows a restore.
 */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { Hono } from 'hono';
import { MINUTE } from '@/domain/lengths-of-time';
import { onlyAdministrators } from '../administrators';
import { Backups } from '../backups';
import { receiveBackup } from '../backups/upload';
import type { Context, Env } from '../context';
import { bodyOf } from '../input';

/** Requests of administrators for backups of all that the server has. */
export function fullBackup(context: Context) {
  const backups = new Backups(context);
  /**
   * Restores a backup. It may come from another machine, so the environment's sign-in settings are
   * read again.
   */
  const restore = (path: string) =>
    backups.restore(path).then(context.signInProviders.readEnvironment);
  // The timer asks once a minute, and createIfDue decides. unref keeps it from holding the process
  // open once everything else has ended.
  if (context.keepsTime) setInterval(() => void backups.createIfDue(), MINUTE).unref();

  return new Hono<Env>()
    .use(onlyAdministrators(context, 'server.backups_by_administrators'))
    .get('/', async (c) => c.json(await backups.list()))
    .post('/', async (c) => c.json({ filename: await backups.create() }))
    .get('/schedule', (c) => c.json(backups.schedule.read()))
    .put('/schedule', async (c) => c.json(backups.schedule.change(await bodyOf(c))))
    .post('/upload-restore', (c) =>
      backups.work(async (folder) => {
        const path = join(folder, 'uploaded.zip');
        // The upload is awaited first, since the restore reads the same path. If it fails, the
        // restore is never begun.
        await receiveBackup(c, path);
        await restore(path);
        return c.json({ ok: true });
      }),
    )
    .get('/:name/download', async (c) => {
      const name = c.req.param('name');
      const path = await backups.find(name);
      // A stream doesn't tell its length, so it is taken from the file; browsers need it to show
      // progress.
      const { size } = await stat(path);
      return c.body(Readable.toWeb(createReadStream(path)) as ReadableStream, 200, {
        'Content-Type': 'application/zip',
        'Content-Length': String(size),
        'Content-Disposition': `attachment; filename="${name}"`,
      });
    })
    .post('/:name/restore', async (c) => {
      await restore(await backups.find(c.req.param('name')));
      return c.json({ ok: true });
    })
    .delete('/:name', async (c) => {
      await backups.remove(c.req.param('name'));
      return c.json({ ok: true });
    });
}
