import { ServerError } from '@/app/server/request';
import { translate, type TextKey } from '@/i18n';

/** Why it failed: in the server's words, else in ours; or that there was no answer. */
export function refusal(error: unknown, fallback: TextKey): string {
  const isAnswer = error instanceof ServerError && (error.status ?? 0) >= 400;
  if (!isAnswer) return translate('common.errors.cant_reach_server');
  return error.reason ?? translate(fallback);
}
