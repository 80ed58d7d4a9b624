/** The job's outcome, unless it takes too long. The job itself goes on. */
export function withTimeLimit<T>(job: Promise<T>, limitMs: number): Promise<T> {
  return new Promise((answer, fail) => {
    const timer = setTimeout(() => fail(new Error('The source is too slow')), limitMs);
    void job.then(answer, fail).finally(() => clearTimeout(timer));
  });
}
