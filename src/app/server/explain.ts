import { SaidError } from '@/domain/text-key';
import { translate } from '@/i18n';
import { ServerError } from './request';

/** What happened, for a person: the server's words, that it was away, or what is wrong on this device. */
export function explain(error: unknown): string {
  if (error instanceof SaidError) return translate(error.said.key, error.said.values);
  if (!(error instanceof ServerError)) return (error as Error).message;
  if (error.reason) return error.reason;
  // An error for a missing answer has the real answer, such as a failing server, as its cause.
  const { status } = error.cause instanceof ServerError ? error.cause : error;
  return status
    ? translate('sync.connection.server_error', { status })
    : translate('common.errors.cant_reach_server');
}
