/** Runs a step whose failure must not stop the next ones. An error is written to the console after `logLabel`. */
export function runOrLogError(logLabel: string, step: () => unknown): void {
  try {
    step();
  } catch (error) {
    console.error(logLabel, error);
  }
}

/** Runs independent steps in their order, also when one of them fails. */
export function runAllOrLogErrors(logLabel: string, steps: readonly (() => unknown)[]): void {
  for (const step of steps) runOrLogError(logLabel, step);
}
