import { explain } from '@/app/server/explain';
import { ServerError } from '@/app/server/request';
import { translate, type TextKey } from '@/i18n';

/** Returns why a request failed. `fallback` is the text for a refusal without a reason. */
export function refusalText(error: unknown, fallback: TextKey): string {
  const { status = 500, reason } = error instanceof ServerError ? error : {};
  return status < 500 && !reason ? translate(fallback) : explain(error);
}
