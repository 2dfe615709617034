/** Nothing changes after this date, so the answer contains little more than the server's time. */
export const EMPTY_PULL = '/api/sync/pull?since=2100-01-01T00:00:00.000Z';
