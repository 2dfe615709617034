import { isNative } from '@/platform/native';

/** The three ways in which the same page runs. */
export const ways = ['web', 'phone with server', 'phone alone'] as const;
/** A new phone has yet to choose between them. */
export type Way = (typeof ways)[number] | 'new phone';

/** The words with which a phone stores its choice. */
export const STORED_WAYS: Partial<Record<Way, string>> = {
  'phone with server': 'server',
  'phone alone': 'local',
};

export function getWay(): Way {
  if (!isNative) return 'web';
  const choice = localStorage.getItem('zv:nativeMode');
  return ways.find((way) => choice && STORED_WAYS[way] === choice) ?? 'new phone';
}

export const setWay = (way: 'phone with server' | 'phone alone') =>
  localStorage.setItem('zv:nativeMode', STORED_WAYS[way]!);

export const needsNativeSetup = () => getWay() === 'new phone';
