/** Functions for waiting: pauses, timeouts, and the delay before the next attempt after a failure. */

/** Waits for `ms` milliseconds. A pause of 0 ms only lets the browser render and handle events. */
export function sleep(ms = 0): Promise<void> {
  return new Promise((done) => setTimeout(done, ms));
}

/**
 * A random duration between 0 and twice the average. It spreads requests that would otherwise be sent at the same
 * moment, for example when many pages reconnect after the server has restarted.
 */
export function getRandomDelay(averageMs: number): number {
  return 2 * averageMs * Math.random();
}

/** Waits until the browser has rendered the page, but at most about 100 ms, because a hidden page isn't rendered. */
export function waitForPaint(): Promise<void> {
  return new Promise((done) => {
    requestAnimationFrame(() => setTimeout(done));
    setTimeout(done, 100);
  });
}

/** The exponential back-off before the next attempt: `firstMs`, doubled `doublings` times, and at most `maxMs`. */
export function getBackoffDelay(firstMs: number, doublings: number, maxMs: number): number {
  return Math.min(maxMs, firstMs * 2 ** doublings);
}

/** Waits until the work has succeeded or failed, but not longer than the timeout. The work itself continues. */
export function waitAtMost(timeoutMs: number, work: Promise<unknown>): Promise<void> {
  return new Promise((done) => {
    const timer = setTimeout(done, timeoutMs);
    const ended = (): void => {
      clearTimeout(timer);
      done();
    };
    work.then(ended, ended);
  });
}

/** Returns the result of the work, or fails after the timeout. The work itself continues. */
export function withTimeout<Outcome>(
  work: Promise<Outcome>,
  timeoutMs: number,
  createError = (): Error => new Error('timeout'),
): Promise<Outcome> {
  return new Promise((done, fail) => {
    const timer = setTimeout(() => fail(createError()), timeoutMs);
    work.then(done, fail).finally(() => clearTimeout(timer));
  });
}

/** Ignores the error if the work fails, for example because the work is repeated later anyway. */
export function ignoreFailure(work: Promise<unknown>): void {
  work.catch(() => {});
}
