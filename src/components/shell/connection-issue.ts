/*
 * Turns a connection problem into a title, advice and a tone, or into null if there is no problem.
 * The translation function is passed in, so the result is in whatever language the caller's `t`
 * uses.
 */
import type { ConnectionIssue } from '@/data/sync';
import type { Lookup } from '@/i18n';

export interface IssueText {
  title: string;
  detail: string;
  /** "wait" if the problem will end by itself, and "bad" if the person has to do something. */
  tone: 'wait' | 'bad';
}

/**
 * The first match wins: a server error with status 503 on mobile data gives the server text, not
 * the one about mobile data. A missing status becomes an empty text.
 */
function advice({ kind, status, connectionType }: ConnectionIssue, t: Lookup): string {
  if (kind === 'no_network') return t('sync.connection.reconnect');
  if (kind === 'server_error') return t('sync.connection.server_error', { status: status ?? '' });
  if (connectionType === 'cellular') return t('sync.connection.mobile_data');
  return t('sync.connection.check_connection');
}

export function describeConnectionIssue(
  issue: ConnectionIssue | null,
  t: Lookup,
  savedLocally = false,
): IssueText | null {
  if (!issue) return null;
  const offline = issue.kind === 'no_network';
  const host = issue.host || t('sync.connection.server_fallback');
  const detail = advice(issue, t);
  return {
    title: offline
      ? t('sync.connection.no_network_title')
      : t('sync.connection.cant_reach_title', { host }),
    detail: savedLocally ? `${detail} ${t('sync.connection.saved_locally')}` : detail,
    tone: offline ? 'wait' : 'bad',
  };
}
