import { isNative } from '@/platform/native';

const HTTPS_ONLY =
  'This build only allows HTTPS connections. Set up a reverse proxy (Caddy, Tailscale, Cloudflare Tunnel) or install a debug APK. See DEPLOY.md → Connecting from Android.';

/** Why a server could not be reached. A phone that refuses plain http says little more than "failed". */
export function explainConnectError(error: unknown, serverUrl: string): string {
  const message = error instanceof Error ? error.message : String(error ?? '');
  const blocked =
    /^http:\/\//i.test(serverUrl) &&
    (/cleartext/i.test(message) ||
      (isNative && /network|not reachable|failed to fetch/i.test(message)));
  return blocked ? HTTPS_ONLY : message || 'Could not reach server';
}
