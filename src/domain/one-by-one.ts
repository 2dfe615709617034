/**
 * Returns a queue. Work that is passed to it begins when all earlier work has ended, even if that
 * has failed.
 */
export function oneByOne() {
  let last: Promise<unknown> = Promise.resolve();
  return <Result>(work: () => Result | Promise<Result>): Promise<Result> => {
    const turn = last.then(work);
    last = turn.catch(() => {});
    return turn;
  };
}
