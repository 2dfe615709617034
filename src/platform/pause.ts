export const pause = (milliseconds: number): Promise<void> =>
  new Promise((resolve) => setTimeout(resolve, milliseconds));

/**
 * Waits for work, but no longer than the given time. Then it returns `otherwise`, and the work goes
 * on unheard.
 */
export function noLongerThan<Result, Otherwise = undefined>(
  milliseconds: number,
  work: Promise<Result>,
  otherwise?: Otherwise,
): Promise<Result | Otherwise> {
  let timer: ReturnType<typeof setTimeout>;
  const isLate = new Promise<Otherwise>((resolve) => {
    timer = setTimeout(() => resolve(otherwise as Otherwise), milliseconds);
  });
  return Promise.race([work, isLate]).finally(() => clearTimeout(timer));
}
