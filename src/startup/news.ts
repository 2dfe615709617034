/** Newer versions, and what the device tells of the app. The first screen comes first, its data included. */
export const followNews = () =>
  setTimeout(
    () =>
      void import('./late-news')
        .then((late) => late.followNews())
        .catch((error) => console.warn('[app] newer versions:', (error as Error).message)),
    2000,
  );
