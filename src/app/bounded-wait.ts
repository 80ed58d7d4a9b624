/** Work that may never end must not hold up what comes after it. */

/** Completes when the work has ended, however it did, and after so many milliseconds at the latest. The work itself goes on. */
export function atMost(ms: number, work: Promise<unknown>): Promise<void> {
  return new Promise((done) => {
    const timer = setTimeout(done, ms);
    const ended = (): void => {
      clearTimeout(timer);
      done();
    };
    work.then(ended, ended);
  });
}

/** For the work of a loop: a failure only means that what is known stays as it is. */
export function quietly(work: Promise<unknown>): void {
  work.catch(() => {});
}
