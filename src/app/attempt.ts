/** Runs one step whose failure must not stop the next ones; it goes to the debug log with its name. */
export function attempt(name: string, step: () => unknown): void {
  try {
    step();
  } catch (error) {
    console.error(name, error);
  }
}

/** Steps that don't depend on each other, in their order. */
export function attemptAll(name: string, steps: readonly (() => unknown)[]): void {
  for (const step of steps) attempt(name, step);
}
