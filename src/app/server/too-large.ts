import { get } from 'svelte/store';
import { dateWords, translate } from '@/i18n';

interface Sent {
  name?: string | null;
  date?: string;
}

/** Says what is larger than the server, or a proxy before it, lets through. */
export function nameTooLarge({ name, date }: Sent, isDay: boolean): string {
  const day = date ? get(dateWords)(new Date(`${date}T12:00`), { dateStyle: 'long' }) : '';
  return isDay
    ? translate('sync.day_too_large', { date: day })
    : translate('sync.record_too_large', { name: name ?? day });
}
