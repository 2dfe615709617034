import { Hono, type MiddlewareHandler } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { compress } from 'hono/compress';
import { HTTPException } from 'hono/http-exception';
import { secureHeaders } from 'hono/secure-headers';
import { servePage } from './page';
import { Accounts } from './accounts';
import { onlyAdministrators } from './administrators';
import { ApiTokens } from './api-tokens';
import { AppConfig } from './app-config';
import { Chat } from './chat';
import type { Context, Env, ServerOptions } from './context';
import { Sql } from './database';
import { Days } from './days';
import { answerOf, refuse } from './input';
import { Letters, rememberAddress } from './letters';
import { Mail } from './mail';
import { OneTimeLinks } from './one-time-links';
import { onlyOwnNames } from './own-name';
import { callbackPath, SignInProviders } from './sign-in-providers';
import { Records } from './records';
import { Reminders } from './reminders';
import { answerRepeated } from './repeated';
import { activity } from './routes/activity';
import { ai } from './routes/ai';
import { appConfig } from './routes/app-config';
import { auth } from './routes/auth';
import { catalogue } from './routes/catalogue';
import { data } from './routes/data';
import { diary } from './routes/diary';
import { fasts } from './routes/fasts';
import { fullBackup } from './routes/full-backup';
import { goals } from './routes/goals';
import { health } from './routes/health';
import { household } from './routes/household';
import { links } from './routes/links';
import { nutritionImport } from './routes/nutrition-import';
import { oidc } from './routes/oidc';
import { oneTimeLinks } from './routes/one-time-links';
import { signInProviders } from './routes/sign-in-providers';
import { contributions, proxy, recipeProxy } from './routes/proxy';
import { settings } from './routes/settings';
import { bulkShare, sharingStatus } from './routes/sharing';
import { sync } from './routes/sync';
import { tokens } from './routes/tokens';
import { updates } from './routes/updates';
import { users } from './routes/users';
import { v1 } from './routes/v1';
import { webhooks } from './routes/webhooks';
import { wellness } from './routes/wellness';
import { wellnessLinks } from './routes/wellness-links';
import { Secrets } from './secrets';
import { crossOrigin, identify, onlySignedIn } from './session';
import { hideKeys, Settings } from './settings';
import { noteStart, refuseAfterLoss, awayUntilUsed, noticeLostKeys } from './starts';
import { say } from './texts';
import { stamp } from './times';
import { tidyPictures } from './tidy-pictures';
import { missingUploads, upload, uploads } from './uploads';
import { Webhooks } from './webhooks';
import { Wellness } from './wellness';
import { WellnessLinks } from './wellness-links';

/** How SQLite and the file system say that the disk is full. */
const FULL = /database or disk is full|ENOSPC/;
/** How Node says that a request didn't arrive whole: its client was cut off, or has sent it anew. */
const BROKEN_OFF = ['ECONNRESET', 'ABORT_ERR'];

const upTo = (megabytes: number) =>
  bodyLimit({
    maxSize: megabytes * 1024 * 1024,
    onError: () => refuse('server.too_much', 413),
  });
const upToLargeExport = upTo(100);
/** Phones send 200 days at once. With thirty entries each, and recipes among them, these are 33 MB. */
const upToManyDays = upTo(50);
const upToFewWords = upTo(2);

/**
 * People who aren't signed in reach only `/auth`, and may send only little there. All their other
 * requests are refused before they are read.
 */
const limitBySession: MiddlewareHandler<Env> = (c, next) =>
  (c.get('session') ? upToManyDays : upToFewWords)(c, next);

function contextOf(options: ServerOptions): Context {
  const sql = new Sql(options.database);
  const config = new AppConfig(sql, new Secrets(options.folder));
  const accounts = new Accounts(sql, config);
  const links = new OneTimeLinks(sql);
  const mail = new Mail(config);
  const settings = new Settings(sql, config.secrets);
  return {
    ...options,
    basePath: (options.basePath ?? '').replace(/\/+$/, ''),
    sql,
    config,
    accounts,
    links,
    mail,
    letters: new Letters({ accounts, config, links, mail, settings }),
    signInProviders: new SignInProviders(sql, config),
    records: {
      foods: new Records(sql, 'foods'),
      meals: new Records(sql, 'meals'),
      activity: new Records(sql, 'activity'),
      fasts: new Records(sql, 'fasts'),
    },
    days: new Days(sql),
    chat: new Chat(sql),
    settings,
    wellness: new Wellness(sql),
    sharing: () => accounts.exist() && config.isOn('sharing_enabled'),
  };
}

/**
 * No other site can show this one in a frame and trick people into clicking there. The headers that are off
 * would do harm: they force https on everything under the same domain, hide the referrer that linking an
 * account needs, or keep phones from loading pictures.
 */
const unframed = secureHeaders({
  // The page has a policy of its own, which contains this one.
  overwrite: false,
  contentSecurityPolicy: { frameAncestors: ["'none'"] },
  xFrameOptions: 'DENY',
  strictTransportSecurity: false,
  referrerPolicy: false,
  crossOriginOpenerPolicy: false,
  crossOriginResourcePolicy: false,
  originAgentCluster: false,
  xDnsPrefetchControl: false,
  xDownloadOptions: false,
  xPermittedCrossDomainPolicies: false,
  xXssProtection: false,
});

/**
 * Tells browsers the time with each answer. It is read after the request's work, so nothing in the answer is
 * later.
 */
const tellTime =
  (sql: Sql): MiddlewareHandler =>
  async (c, next) => {
    await next();
    // A server that is being stopped has closed its database, and still answers the last requests.
    if (sql.database.isOpen) c.header('X-Server-Time', stamp(sql.time));
  };

/**
 * Returns everything under `/api`. The order counts: a request passes these lines from top to
 * bottom.
 */
function api(context: Context) {
  const makers = new WellnessLinks(context);
  const watches = wellnessLinks(context, makers);
  const keys = new ApiTokens(context.sql);
  new Reminders(context, makers.weigh);
  if (context.keepsTime) tidyPictures(context);
  return new Hono<Env>()
    .use(context.faults?.middleware ?? ((_, next) => next()))
    .use(tellTime(context.sql))
    .use(awayUntilUsed(context))
    .route('/health', health(context))
    .route('/wellness', watches.open)
    .use('/v1/*', upToFewWords)
    .route('/v1', v1(context, keys))
    .use(identify(context))
    .use(answerRepeated())
    .use(rememberAddress(context))
    .use('/auth/*', limitBySession)
    .route('/auth', auth(context))
    .route('/auth', oneTimeLinks(context))
    .route('/auth/oidc', oidc(context))
    .use(onlySignedIn(context))
    .use(refuseAfterLoss(context))
    .route('/full-backup', fullBackup(context))
    .use('/data/*', upToLargeExport)
    .route('/data', data(context))
    .use('/nutrition-import/*', upToLargeExport)
    .route('/nutrition-import', nutritionImport(context))
    .use(upToManyDays)
    .route('/auth', users(context))
    .route('/auth', household(context))
    .route('/auth/oidc', links(context))
    .use('/admin/*', onlyAdministrators(context))
    .route('/admin/oidc', signInProviders(context))
    .route('/admin/api-tokens', tokens(keys))
    .route('/admin/webhooks', webhooks(new Webhooks(context)))
    .route('/app-config', sharingStatus(context))
    .route('/app-config', appConfig(context))
    .route('/settings', settings(context))
    .route('/foods', bulkShare(context))
    .route('/foods', catalogue(context, 'foods'))
    .route('/meals', catalogue(context, 'meals'))
    .route('/diary', diary(context))
    .route('/activity', activity(context))
    .route('/fasts', fasts(context))
    .route('/wellness', watches.own)
    .route('/wellness', wellness(context))
    .route('/goals', goals(context))
    .route('/ai', ai(context))
    .route('/proxy', proxy(context))
    .route('/off', contributions(context))
    .route('/mealie/proxy', recipeProxy())
    .route('/panvelo/proxy', recipeProxy())
    .route('/upload', upload(context))
    .route('/upload', missingUploads(context))
    .route('/sync', sync(context))
    .route('/updates', updates(context))
    .all('*', () => refuse('server.nothing_here', 404));
}

/**
 * Returns the server as clients see it: JSON under `/api`, errors as `{error}`, and the page
 * everywhere else.
 */
export function createApp(options: ServerOptions): Hono {
  const context = contextOf(options);
  const { basePath, dist } = context;
  hideKeys(context.config);
  noteStart(context.sql);
  noticeLostKeys(context.config);
  const app = new Hono();
  app.use(unframed);
  app.use(compress());
  app.use(async (c, next) => {
    const id = c.req.header('x-request-id');
    if (id) c.header('X-Request-ID', id);
    await next();
  });
  app.use(`${basePath}/api/*`, crossOrigin);
  app.use(onlyOwnNames(context));
  if (context.faults) app.route(`${basePath}/test`, context.faults.routes(context));
  app.route(`${basePath}/api`, api(context));
  app.route(`${basePath}/uploads`, uploads(context));
  // Sign-in providers lead people to the old address until somebody changes it there.
  if (basePath)
    app.get(callbackPath('*'), (c) => {
      const { pathname, search } = new URL(c.req.url);
      return c.redirect(basePath + pathname + search);
    });
  app.route(
    '/',
    servePage(
      dist,
      `self.__ZV_CONFIG__=${JSON.stringify({ basePath, services: options.services })}`,
      basePath,
    ),
  );
  app.onError((error, c) => {
    if (error instanceof HTTPException) return c.json(answerOf(error), error.status);
    // A phone that has lost its network while it sent something will send it again.
    if (!BROKEN_OFF.includes((error as NodeJS.ErrnoException).code ?? '')) console.error(error);
    const code = FULL.test(String(error)) ? 'server.disk_full' : 'server.failed';
    return c.json({ error: say('en', code), code }, 500);
  });
  return app;
}
