import { get, type Readable } from 'svelte/store';

/** Waits until a store's value passes a test. Returns false if that takes too long. */
export async function when<Value>(
  store: Readable<Value>,
  test: (value: Value) => boolean,
  timeout: number,
): Promise<boolean> {
  if (test(get(store))) return true;
  return new Promise((resolve) => {
    const timer = setTimeout(answer, timeout, false);
    const stop = store.subscribe((value) => test(value) && answer(true));
    function answer(passed: boolean) {
      clearTimeout(timer);
      stop();
      resolve(passed);
    }
  });
}
