import { createHash } from 'node:crypto';
import { pushServiceRequest, readyService, type PushServiceRequest } from '@/domain/push-services';
import type { AppConfig } from './app-config';
import type { Context } from './context';
import { settingsOf } from './reminders/person';

const KEY = 'push_refused';

/** The requests that were refused last, by the person's id. */
const refusals = (config: AppConfig): Record<string, string> => JSON.parse(config.get(KEY) ?? '{}');

/**
 * Identifies the address and the credentials of a request without storing them. Once somebody has
 * corrected them, the refusal doesn't count any more.
 */
const accessOf = ({ url, headers }: PushServiceRequest): string =>
  createHash('sha256')
    .update(JSON.stringify([url, headers.Authorization]))
    .digest('base64');

/** Notes whether somebody's push service has refused the last message, or has taken it. */
export function noteAnswer(
  config: AppConfig,
  owner: number,
  request: PushServiceRequest,
  isRefused: boolean,
): void {
  // The answer may come after this server was stopped.
  if (!config.sql.database.isOpen) return;
  const { [owner]: known, ...others } = refusals(config);
  const access = isRefused ? accessOf(request) : undefined;
  if (known === access) return;
  config.set(KEY, JSON.stringify({ ...others, ...(access && { [owner]: access }) }));
}

const NOTHING = { title: '', message: '', priority: 0 };

/**
 * Whether somebody's push service has refused the last message. Until it takes one, their phones
 * remind them.
 */
export function refusesPush(context: Context, owner: number): boolean {
  const refused = refusals(context.config)[owner];
  if (!refused) return false;
  const wishes = settingsOf(context, owner);
  const service = readyService(wishes);
  return !!service && accessOf(pushServiceRequest(service, wishes, NOTHING)) === refused;
}
