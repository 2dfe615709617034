import { storedUserMgmt } from '@/app/session';

/** Tells a server without accounts how to fetch readings. With accounts it knows all settings. */
export const followWatches = (): void =>
  void (
    storedUserMgmt() === false &&
    import('@/data/wellness/choices').then(
      (choices) => choices.followChoices(),
      (error: Error) => console.warn('[wellness]', error.message),
    )
  );
