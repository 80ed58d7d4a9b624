/** Functions that wait for several jobs, but not for the slowest ones. They never fail. */

/**
 * Returns the results that are ready within the time limit, in the order of the jobs. The result of a job that failed
 * or is still running is undefined.
 */
export function getResultsWithin<T>(jobs: readonly Promise<T>[], limitMs: number): Promise<(T | undefined)[]> {
  return new Promise((answer) => {
    const results: (T | undefined)[] = jobs.map(() => undefined);
    const finish = () => {
      clearTimeout(timer);
      answer([...results]);
    };
    const timer = setTimeout(finish, limitMs);
    void Promise.allSettled(
      jobs.map(async (job, place) => {
        results[place] = await job;
      }),
    ).then(finish);
  });
}

const SHARE_OF_JOBS = 0.6;

/**
 * Waits for jobs that return lists, but usually not for the slowest ones. Once most jobs have returned a list with
 * items, the others get `graceMs` more milliseconds. After `limitMs`, one such list is enough to end the wait. Without
 * any such list, the function waits for all jobs. In the result, a failed job is null and an unfinished job is
 * undefined.
 */
export function waitForMostResults<T>(
  jobs: readonly Promise<T>[],
  limitMs: number,
  graceMs = 1200,
): Promise<(T | null | undefined)[]> {
  return new Promise((answer) => {
    const results: (T | null | undefined)[] = jobs.map(() => undefined);
    const enough = Math.max(1, Math.ceil(jobs.length * SHARE_OF_JOBS));
    let settled = 0;
    let withItems = 0;
    let isOverLimit = false;
    let grace: ReturnType<typeof setTimeout> | undefined;

    const finish = () => {
      clearTimeout(limit);
      clearTimeout(grace);
      answer([...results]);
    };
    const limit = setTimeout(() => {
      isOverLimit = true;
      if (withItems > 0) finish();
    }, limitMs);

    const take = (place: number, result: T | null) => {
      results[place] = result;
      settled += 1;
      if (Array.isArray(result) && result.length > 0) withItems += 1;
      if (settled === jobs.length || (isOverLimit && withItems > 0)) finish();
      else if (withItems >= enough) grace ??= setTimeout(finish, graceMs);
    };
    if (jobs.length === 0) finish();
    jobs.forEach(
      (job, place) =>
        void job.then(
          (result) => take(place, result),
          () => take(place, null),
        ),
    );
  });
}
