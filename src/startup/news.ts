/** Looks for newer versions and sets up notifications, once the first screen has its data. */
export const followNews = () =>
  setTimeout(
    () =>
      void import('./late-news')
        .then((late) => late.followNews())
        .catch((error) => console.warn('[app] newer versions:', (error as Error).message)),
    2000,
  );
