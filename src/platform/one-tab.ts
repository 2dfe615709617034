/**
 * Makes sure that only one tab at a time does work of this name. Browsers without locks may do it in
 * several.
 */
export const inOneTab = <Result>(name: string, work: () => Promise<Result>): Promise<Result> =>
  globalThis.navigator?.locks ? navigator.locks.request(name, work) : work();
