import { translate } from '@/i18n';
import { isNative } from '@/platform/native';

/**
 * Explains why a server could not be reached. A phone that refuses plain http says little more than
 * "failed".
 */
export function explainConnectError(error: unknown, serverUrl: string): string {
  const message = error instanceof Error ? error.message : String(error ?? '');
  const blocked =
    /^http:\/\//i.test(serverUrl) &&
    (/cleartext/i.test(message) ||
      (isNative && /network|not reachable|failed to fetch/i.test(message)));
  if (blocked) return translate('errors.https_only');
  return message || translate('common.errors.cant_reach_server');
}
