import { SaidError } from '@/domain/text-key';
import { translate } from '@/i18n';
import { ServerError } from './request';

/**
 * The messages by which a phone's database, its file system and a browser say that the storage is
 * full.
 */
const FULL = /SQLITE_FULL|database or disk is full|ENOSPC|No space left|QuotaExceeded/;
export const isDeviceFull = (error: unknown) => FULL.test(String(error));

/** Says that the server refuses what waits for it. Its reason may be a whole sentence. */
export const refusalOfChanges = (reason: string) =>
  translate('sync.refused', { reason: reason.replace(/\.\s*$/, '') });

/**
 * Describes an error for a person: in the server's words, or that the server was away, or what is
 * wrong on this device.
 */
export function explain(error: unknown): string {
  if (error instanceof SaidError) return translate(error.said.key, error.said.values);
  if (isDeviceFull(error)) return translate('errors.device_full');
  if (!(error instanceof ServerError)) return (error as Error).message;
  // An error for a missing answer has the real answer, such as a failing server, as its cause.
  const { status, reason } = error.cause instanceof ServerError ? error.cause : error;
  if (error.reason || reason) return error.reason ?? reason!;
  if (status === 413) return translate('errors.over_limit');
  return status
    ? translate('sync.connection.server_error', { status })
    : translate('common.errors.cant_reach_server');
}
