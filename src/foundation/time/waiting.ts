/** Waiting: for a while, for work that may never end, and longer after each failure. */

/** Without a length it only lets the page draw and answer. */
export function pause(ms = 0): Promise<void> {
  return new Promise((done) => setTimeout(done, ms));
}

/** So long on the average: pages that a restart of the server has cut off in one moment must not all come back in another one. */
export function withJitter(ms: number): number {
  return 2 * ms * Math.random();
}

/** What was drawn is on the screen; a hidden page draws nothing and doesn't wait for it. */
export function waitForPaint(): Promise<void> {
  return new Promise((done) => {
    requestAnimationFrame(() => setTimeout(done));
    setTimeout(done, 100);
  });
}

/** The wait before the next try: the first one, doubled so many times, and never above the longest. */
export function getBackoffDelay(firstMs: number, doublings: number, longestMs: number): number {
  return Math.min(longestMs, firstMs * 2 ** doublings);
}

/** Completes when the work has ended, however it did, and after so many milliseconds at the latest. The work itself goes on. */
export function waitAtMost(ms: number, work: Promise<unknown>): Promise<void> {
  return new Promise((done) => {
    const timer = setTimeout(done, ms);
    const ended = (): void => {
      clearTimeout(timer);
      done();
    };
    work.then(ended, ended);
  });
}

/** The work's outcome; it fails when it takes longer. The work itself goes on. */
export function withTimeout<Outcome>(
  work: Promise<Outcome>,
  ms: number,
  failure = (): Error => new Error('timeout'),
): Promise<Outcome> {
  return new Promise((done, fail) => {
    const timer = setTimeout(() => fail(failure()), ms);
    work.then(done, fail).finally(() => clearTimeout(timer));
  });
}

/** For the work of a loop: a failure only means that what is known stays as it is. */
export function ignoreFailure(work: Promise<unknown>): void {
  work.catch(() => {});
}
